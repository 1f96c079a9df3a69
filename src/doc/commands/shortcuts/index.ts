export * from "./key-string"
export * from "./key-table"
