import { requestPipeline, type TransportOptions } from "./request-pipeline"

const CAPTCHA_QUESTION = "do_androids_dream_of_electric_sheep?"

/** Bodies that were read to look for the question. Start-up replies have many megabytes, so nobody reads them twice. */
const texts = new WeakMap<Response, Promise<string>>()

/** One request, sent a second time with a token when the service asks for proof that a person is at the keyboard. */
export class EnvoyRequest {
  constructor(
    readonly url: string,
    readonly options: TransportOptions,
  ) {}

  /** With `untouched` the caller reads the body itself; otherwise `textOf` gives it. */
  static async send(
    url: string,
    options: TransportOptions,
    { onHead, untouched = false }: { onHead?: () => void; untouched?: boolean } = {},
  ): Promise<Response> {
    const response = await new EnvoyRequest(url, options).execute()
    onHead?.()
    if (!(await EnvoyRequest.doubted(response, untouched))) return response
    // Only a form has room for the token.
    if (options.body instanceof Blob) return response
    const body = copyOf(options.body)
    body.append("recaptcha_token", await requestPipeline.config.captcha.token())
    return new EnvoyRequest(url, { ...options, body }).execute()
  }

  /** Whether the reply asks for a CAPTCHA. */
  static async doubted(response: Response, untouched = true): Promise<boolean> {
    const reading = (untouched ? response.clone() : response).text()
    texts.set(response, reading)
    try {
      const text = await reading
      return text.includes(CAPTCHA_QUESTION) && JSON.parse(text)?.question === CAPTCHA_QUESTION
    } catch {
      return false
    }
  }

  /** The body of a reply that `send` returned. */
  static textOf(response: Response): Promise<string> {
    return texts.get(response) ?? response.text()
  }

  execute(): Promise<Response> {
    return requestPipeline.config.transport.send(this.url, this.options)
  }
}

function copyOf(body: URLSearchParams | FormData | undefined): URLSearchParams | FormData {
  if (!body || body instanceof URLSearchParams) return new URLSearchParams(body)
  const copy = new FormData()
  for (const [name, value] of body.entries()) copy.append(name, value)
  return copy
}
