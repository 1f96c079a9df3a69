export * from "./key-takers"
export * from "./open-suggestion"
export * from "./popup-controller"
export * from "./responders"
