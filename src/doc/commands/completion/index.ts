export { holdsCaret, settle } from "./caret-refuge"
export * from "./show-completed"
export * from "./toggle-complete"
