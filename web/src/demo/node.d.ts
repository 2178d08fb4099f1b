// The little of Node that the tests use.
declare module "node:child_process" {
  export function execFileSync(program: string, args: string[], options: { encoding: "utf8" }): string;
  export function spawn(
    program: string,
    args: string[],
  ): { stdin: { write(text: string): void; end(): void }; stdout: unknown };
}
declare module "node:readline" {
  export function createInterface(options: { input: unknown }): AsyncIterable<string>;
}
