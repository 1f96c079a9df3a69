export { ajax } from "./ajax"
export { explainWrongAddress, HTTPError, NetworkError } from "./errors"
export { requestPipeline } from "./request-pipeline"
export { crosscheckFields, getSessionToken, setCrosscheckUserId, setSessionToken } from "./session"
