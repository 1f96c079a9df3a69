export * from "./dom-node"
export * from "./dom-spans"
export * from "./dom-walker"
export * from "./text-symbol"
