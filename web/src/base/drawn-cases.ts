const files = import.meta.glob<string>("../../../build/drawn/*.json", { query: "?raw", import: "default" });

/** For tests: the inputs that the C++ build drew for a calculation, each with the program's own result. */
export async function drawnCases<Input, Result>(name: string): Promise<{ input: Input; result: Result }[]> {
  const read = files[`../../../build/drawn/${name}.json`];
  if (!read) throw new Error(`the build has drawn no cases for ${name}`);
  return JSON.parse(await read());
}
