export { ajax } from "./ajax"
export { HTTPError, NetworkError } from "./errors"
export { requestPipeline } from "./request-pipeline"
export { getSessionToken, setCrosscheckUserId, setSessionToken } from "./session"
