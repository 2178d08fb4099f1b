# The page's types, which page_types prints; the file is touched only when they changed.
set(api ${CMAKE_SOURCE_DIR}/web/src/app/api.ts)
add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/api.stamp BYPRODUCTS ${api}
  COMMAND page_types > ${CMAKE_BINARY_DIR}/api.ts
  COMMAND ${CMAKE_COMMAND} -E copy_if_different ${CMAKE_BINARY_DIR}/api.ts ${api}
  COMMAND ${CMAKE_COMMAND} -E touch ${CMAKE_BINARY_DIR}/api.stamp
  DEPENDS page_types)
add_custom_target(page_api ALL DEPENDS ${CMAKE_BINARY_DIR}/api.stamp)
