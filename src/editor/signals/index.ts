export * from "./key-takers"
export * from "./popup-controller"
export * from "./responders"
export * from "./open-suggestion"
