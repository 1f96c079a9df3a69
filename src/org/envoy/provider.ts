import type { Provider } from "../../metal/app"
import { type AjaxOptions, ajax } from "./ajax"

/** The request layer for code that reaches services by their keys. */
export class Envoy {
  fetch<T = any>(url: string, options?: AjaxOptions): Promise<T> {
    return ajax<T>(url, options)
  }
}

declare module "../../metal/keys" {
  interface Services {
    envoy: Envoy
  }
}

const envoyProvider: Provider = {
  name: "org/envoy",
  register: app => app.resolver("envoy", () => new Envoy()),
}

export default envoyProvider
