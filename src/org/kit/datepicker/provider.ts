/*
 * Offers the date picker hook as the service `datepicker` and declares its type; both must use the
 * same key.
 */
import type { Provider } from "../../../metal/app"
import { useDatePicker } from "./use-date-picker"

declare module "../../../metal/keys" {
  interface Services {
    datepicker: { use: typeof useDatePicker }
  }
}

const datePickerProvider: Provider = {
  name: "org/kit/datepicker",

  register(app) {
    app.resolver("datepicker", () => ({ use: useDatePicker }))
  },
}

export default datePickerProvider
