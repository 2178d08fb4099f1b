export * from "./arithmetic";
export * from "./format";
export * from "./keyboard";
export * from "./keys";
export * from "./labels";
export * from "./lists";
export * from "./notes";
export * from "./parse";
