import { Captcha } from "./captcha"
import { FetchTransport, type Transport } from "./fetch-transport"
import { type Middleware, RequestPipe } from "./request-pipe"

/** What every request passes through. A platform may replace the transport and the CAPTCHA client. */
export const requestPipeline = {
  pipe: new RequestPipe(),
  config: { captcha: new Captcha(), transport: new FetchTransport() } as {
    captcha: Pick<Captcha, "token" | "preload">
    transport: Transport
  },
  middleware(handler: Middleware): void {
    this.pipe.add(handler)
  },
}
