# The page: its types come from page_types, npm builds it, and the program carries it packed.
set(web ${CMAKE_SOURCE_DIR}/web)
set(api ${web}/src/base/api.ts)
cmake_path(REPLACE_FILENAME api tables.ts OUTPUT_VARIABLE tables)
add_custom_command(OUTPUT ${api} ${tables} BYPRODUCTS api.stamp  # with a by-product, an unchanged output keeps what depends on it
  COMMAND page_types ${api} ${tables}
  COMMAND ${CMAKE_COMMAND} -E touch api.stamp
  DEPENDS page_types VERBATIM)

add_custom_command(OUTPUT node_modules.stamp
  COMMAND test node_modules/.package-lock.json -nt package-lock.json || npm ci --prefer-offline --no-audit --no-fund
  COMMAND ${CMAKE_COMMAND} -E touch ${CMAKE_BINARY_DIR}/node_modules.stamp
  DEPENDS ${web}/package-lock.json
  WORKING_DIRECTORY ${web} VERBATIM)

file(GLOB_RECURSE web_sources CONFIGURE_DEPENDS ${web}/src/*)
list(FILTER web_sources EXCLUDE REGEX "\\.test\\.tsx?$")
set(page ${CMAKE_BINARY_DIR}/page)
set(page_files ${CMAKE_BINARY_DIR}/generated/page_files.cpp)
add_custom_command(OUTPUT ${page_files} BYPRODUCTS ${page_files}.bin
  COMMAND node_modules/.bin/vite build --logLevel error --emptyOutDir --outDir ${page}
  COMMAND ${CMAKE_COMMAND} -E copy ${web}/src/app/simbolo.svg ${page}/icon.svg
  COMMAND node ${CMAKE_SOURCE_DIR}/cmake/embed_page.mjs ${page} ${page_files}
  DEPENDS ${web_sources} ${api} ${tables} node_modules.stamp ${web}/index.html ${web}/vite.config.ts ${web}/tsconfig.json cmake/embed_page.mjs
  WORKING_DIRECTORY ${web} VERBATIM)
