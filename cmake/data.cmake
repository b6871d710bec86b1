install(DIRECTORY data/ DESTINATION share/quadrel/${QUADREL_VERSION} PATTERN help EXCLUDE)
install(DIRECTORY data/help/ DESTINATION share/help)
