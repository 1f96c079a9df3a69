export * from "./key-labels"
export * from "./key-string"
export * from "./key-table"
