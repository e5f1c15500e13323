/* Patterns for the error messages of providers, since few of them share error codes. */

const oneOf = (...patterns: string[]) => new RegExp(patterns.join("|"), "i")

/**
 * The request exceeds the context window. Finds "prompt is too long: 300000 tokens > 200000 maximum", but not "image
 * exceeds 5 MB maximum".
 */
export const tooLong = oneOf(
  "context[_ -]?length|maximum (context|prompt|(model|input) length)|context (window|limit|size)|max_seq_len",
  "(prompt|input|request) (is )?too long|too many (input )?tokens|(prompt|request) too large|reduce the length",
  // Without quotes in between, since the next word can belong to another field of the JSON.
  'token (count|limit)[^"]*exceed|exceeds? [^"]*tokens|exceeded model token limit|exceeds (the )?max(imum)? length',
  "prompt exceeds .{0,20}(limit|length|size|budget)|`inputs`.{0,30} must (be <=|have less)",
  "range of input length|(prompt|输入|上下文).{0,12}(超长|过长|超过|超出)",
)

/** A single request exceeds the account's rate limit for tokens per minute. */
export const neverFits = /request too large/i

/** A local server rejects requests while it loads its model. */
export const loadingModel = /\bloading model\b|\bis (currently )?loading\b/i

/** Errors in the middle of a reply that a retry may fix. */
export const transientError =
  /overloaded|rate.?limit|too many requests|server.?(error|busy)|api_error|unavailable|try again|capacity/i

/**
 * Reads like a rate limit, but retrying doesn't help: no money, a quota of hours or days, a limit of zero, no memory.
 * Finds "TPD rate limit" and "limit: 0, model: pro", but not "requests per day (RPD): Limit 200" or "limit: 0.5".
 */
const permanentError = oneOf(
  "insufficient.?(quota|balance|credit|funds)|credit balance|exceeded_current_quota|all available credits",
  "exceeded.?budget|budget has been exceeded|crossed budget",
  "(usage|spending).?(limit|quota)|per-?day|per day( limit|,)|[rt]pd (rate )?limit",
  "(daily|weekly|monthly)\\b.{0,20}limit",
  "\\blimit:? 0\\b(?![.\\d])|(more system|out of) memory",
  "余额不足|欠费|使用上限",
)
/** Model Studio's limit per minute, which has the error code of an empty account. */
const minuteLimit = /allocated quota exceeded/i
export const isPermanentError = (text: string) => permanentError.test(text) && !minuteLimit.test(text)

/**
 * Reasons for status 403 other than the API key: the account, a country, the content, or the choice of model. Finds
 * "does not have access to model `large`", but not "API key does not have permission to use the specified resource".
 */
export const notTheKey = oneOf(
  "balance|quota|overdue|credits|billing|free.?tier|moderation|flagged",
  "country|region|network settings|\\bIP\\b|request not allowed|(organization|account) (has been|is) disabled",
  "access (to )?(the |this )?model|model .{0,80}(blocked|disabled|access denied|not available|subscription)",
  "allowed models|not been used in project",
)

/**
 * The base URL is wrong. Often it is the server's address without the path of its API. Finds "404 page not found" and
 * "File Not Found", but not "model not found".
 */
export const noSuchPage = oneOf(
  "^\\W*((404|error|file|page|path|resource|route)\\W+)*not found\\W*$",
  "^(unexpected endpoint|invalid url|no route|cannot post)\\b",
)

/** The provider doesn't have the model. Most respond with 404 and name the model, this is for the others. */
export const noSuchModel = oneOf(
  "\\bmodel (does )?not (exist|found)|not a valid model|(invalid|unknown) model\\b|decommissioned|模型不存在",
)

/**
 * Many local models don't support tools, and their server rejects a request that declares some. Finds "`tool calling`
 * is not supported with this model", but not "tool_choice is not supported".
 */
export const withoutTools = oneOf(
  "support.{0,10} (tools?\\b|function.?call)|support parameters:.{0,40}'tools'|tool-call-parser|tools param requires",
  "\\b(tools?|(tool|function).?call(s|ing)?)\\b\\W? (is|are) not (supported|enabled)",
  // llama.cpp can't work out how the model writes its calls.
  "unable to generate parser",
)

/** The server can't parse the tool call that its own model wrote. */
export const brokenCall =
  /tool_use_failed|pars(e|ing) (the )?tool.?call|failed to parse input at|output that does not match the expected/i
