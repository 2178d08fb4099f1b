// node embed_page.mjs PAGE_FOLDER OUTPUT.cpp:
// packs the built page into one file beside the output, and writes its table.
import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { extname, join, resolve } from "node:path";
import { brotliCompressSync } from "node:zlib";

const MEDIA_TYPES = {
  ".html": "text/html; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".woff2": "font/woff2",
};

const [folder, output] = process.argv.slice(2);
const packed = [];
let offset = 0;
const rows = readdirSync(folder, { recursive: true })
  .sort()
  .filter(name => statSync(join(folder, name)).isFile())
  .map(name => {
    const type = MEDIA_TYPES[extname(name)];
    if (!type) throw new Error(`no media type for ${name}`);
    const content = readFileSync(join(folder, name));
    const bytes = brotliCompressSync(content);
    packed.push(bytes);
    offset += bytes.length;
    return `    {"/${name}", "${type}", ${content.length}, {page_data + ${offset - bytes.length}, ${bytes.length}}},\n`;
  });

const data = resolve(output + ".bin");
writeFileSync(data, Buffer.concat(packed));
writeFileSync(
  output,
  `#include "desktop/page_files.hpp"

asm(R"(
.section .rodata
.global page_data
page_data: .incbin "${data}"
.previous
)");
extern "C" const uint8_t page_data[];

namespace orvane {

span<const PageFile> page_files() {
  static const PageFile files[] = {
${rows.join("")}  };
  return files;
}

}  // namespace orvane
`,
);
