export * from "./click-expand-button"
export * from "./expand-subtree"
