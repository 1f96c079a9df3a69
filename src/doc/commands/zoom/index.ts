export * from "./zoom-to"
