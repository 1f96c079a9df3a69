import { hooks, ioc } from "../../metal/registries"
import "./start-keys"

let isInitialized = false

// The provider list loads this before any provider exists, so the flag stands before every other step of "app:init".
hooks.middleware("app:init", (value, next) => {
  isInitialized = true
  return next(value)
})
ioc.resolver("app:is-initialized", () => () => isInitialized)
