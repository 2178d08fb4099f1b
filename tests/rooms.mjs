// The order of the rooms in C++: a file includes only what stands in its own room or before it, and every table is
// written by one area. The store below them numbers the documents, and gives a new business its first warehouse.
import { readdirSync, readFileSync } from "node:fs";

const rooms = [
  ["base", "platform", "store", "areas"],
  ["security", "business", "documents", "stock", "catalog", "customers", "inventory", "money", "purchases", "sales"],
  ["expenses", "imports", "bank", "payroll", "accounting", "tax", "reports", "desktop"],
].flat();
const alsoWrittenBy = {
  bank_statement_lines: "money", // a voided payment frees the lines that it had settled
  products: "stock", // whose movements make what a product costs
};

const faults = [];
const writers = new Map();
const roomOf = file => file.match(/^(?:areas\/(?=\w+\/))?(\w+)\//)[1];

for (const file of readdirSync("src", { recursive: true }).filter(name => /\.[ch]pp$/.test(name))) {
  const room = roomOf(file);
  const code = readFileSync(`src/${file}`, "utf8");
  if (!rooms.includes(room)) faults.push(`src/${file}: give "${room}" its place in tests/rooms.mjs`);
  for (const [, included] of code.matchAll(/^#include "(\w+\/.+)"/gm))
    if (rooms.indexOf(roomOf(included)) > rooms.indexOf(room))
      faults.push(`src/${file} includes ${included}: move what is shared to a lower room`);

  if (!file.startsWith("areas/")) continue;
  const sql = code.replace(/"\s*\n\s*"/g, "");
  for (const [, table] of sql.matchAll(/\b(?:INTO|UPDATE|DELETE FROM)\s+(?!SET\b)(\w+)/g))
    if (alsoWrittenBy[table] !== room) writers.set(table, (writers.get(table) ?? new Map()).set(room, `src/${file}`));
}
for (const [table, files] of writers)
  if (files.size > 1) faults.push(`${table} has several writers: ${[...files.values()].join(", ")}`);
for (const fault of faults) console.log(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
