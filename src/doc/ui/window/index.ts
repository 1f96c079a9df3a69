export * from "./count-rows"
export * from "./render-budgets"
export * from "./use-scroll-memory"
export * from "./use-visible-item-window"
