export * from "./show-completed"
export * from "./toggle-complete"
