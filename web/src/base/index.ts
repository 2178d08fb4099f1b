export * from "./arithmetic";
export * from "./format";
export * from "./keys";
export * from "./labels";
export * from "./notes";
export * from "./lists";
export * from "./parse";
