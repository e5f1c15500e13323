/** Why a model provider didn't respond. */
export interface UpstreamFailure {
  category: string
  /** The HTTP status of the model-request proxy's response to the gateway. */
  status: number
  code: string
  message: string
  errorCodes: readonly string[]
}

export const timeoutFailure: UpstreamFailure = {
  category: "timeout",
  status: 504,
  code: "upstream_timeout",
  message: "Model provider request timed out",
  errorCodes: ["ETIMEDOUT", "UND_ERR_CONNECT_TIMEOUT", "UND_ERR_HEADERS_TIMEOUT", "UND_ERR_BODY_TIMEOUT"],
}

const tlsFailure: UpstreamFailure = {
  category: "tls",
  status: 502,
  code: "upstream_tls_error",
  message: "Could not establish a secure connection to model provider",
  errorCodes: [
    "DEPTH_ZERO_SELF_SIGNED_CERT",
    "SELF_SIGNED_CERT_IN_CHAIN",
    "UNABLE_TO_VERIFY_LEAF_SIGNATURE",
    "CERT_HAS_EXPIRED",
    "ERR_TLS_CERT_ALTNAME_INVALID",
    "UNABLE_TO_GET_ISSUER_CERT_LOCALLY",
    "ERR_SSL_WRONG_VERSION_NUMBER",
  ],
}

const failures: UpstreamFailure[] = [
  timeoutFailure,
  {
    category: "dns",
    status: 502,
    code: "upstream_dns_error",
    message: "Model provider hostname could not be resolved",
    errorCodes: ["ENOTFOUND", "EAI_AGAIN"],
  },
  {
    category: "connection",
    status: 502,
    code: "upstream_connection_error",
    message: "Could not connect to model provider",
    errorCodes: ["ECONNRESET", "ECONNREFUSED", "ECONNABORTED", "EPIPE", "UND_ERR_SOCKET"],
  },
  tlsFailure,
]

export const unknownFailure: UpstreamFailure = {
  category: "unknown",
  status: 502,
  code: "upstream_error",
  message: "Model provider request failed",
  errorCodes: [],
}

const maxCauseDepth = 16

/**
 * Classifies an error by the first known code in its chain of causes. `errorCode` is that code, unless it is only known
 * by its beginning "ERR_SSL_".
 */
export function classifyUpstreamFailure(error: unknown): { failure: UpstreamFailure; errorCode?: string } {
  const seen = new Set<unknown>()
  let cause = error
  while (typeof cause === "object" && cause && !seen.has(cause) && seen.size < maxCauseDepth) {
    seen.add(cause)
    const { code } = cause as { code?: unknown }
    if (typeof code === "string") {
      const failure = failures.find(({ errorCodes }) => errorCodes.includes(code))
      if (failure) return { failure, errorCode: code }
      if (code.startsWith("ERR_SSL_")) return { failure: tlsFailure }
    }
    cause = (cause as { cause?: unknown }).cause
  }
  return { failure: unknownFailure }
}
