export * from "./count-subtrees"
export * from "./row-contract"
export * from "./walk-rows"
