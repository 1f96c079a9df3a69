export * from "./entries"
export * from "./item-type"
