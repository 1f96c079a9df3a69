export * from "./toggle-in-content"
export * from "./toggle-on-items"
