/* How providers say what went wrong: few have a code for it that others share. */

const oneOf = (...patterns: string[]) => new RegExp(patterns.join("|"), "i")

/** A request holds more than the model can take. */
export const tooLong = oneOf(
  "context[_ -]?length|maximum (context|prompt|model length)|context (window|limit|size)|max_seq_len",
  "(prompt|input|request) is too long|too many (input )?tokens|(prompt|request) too large|reduce the length",
  "token (count|limit).*exceed|exceeds? .*tokens|exceeded model token limit|exceeds (the )?max(imum)? length",
  "range of input length|(prompt|输入|上下文).{0,12}(超长|过长|超过|超出)",
)

/** One request has more tokens than the account may send in a minute. */
export const neverFits = /request too large/i

/** In the middle of a reply: another try may help. */
export const passing =
  /overloaded|rate.?limit|too many requests|server.?(error|busy)|api_error|unavailable|try again|capacity/i

/** Reads like a busy provider, and no patience helps: no money, a limit of hours or days, or none left at all. */
const lasting = oneOf(
  "insufficient.?(quota|balance|credit|funds)|credit balance|exceeded_current_quota|all available credits",
  "(usage|spending).?(limit|quota)|per-?day|per day limit|[rt]pd (rate )?limit|(daily|weekly|monthly)\\b.{0,20}limit",
  "\\blimit:? 0\\b(?![.\\d])|(more system|out of) memory",
)
/** Model Studio's word for a limit that holds for a minute, with the code of an empty account. */
const lastsMinute = /allocated quota exceeded/i
export const lasts = (text: string) => lasting.test(text) && !lastsMinute.test(text)

/** With 403 services also refuse an account, a country, a text, or a model that the account may not use. */
export const notTheKey = oneOf(
  "balance|quota|overdue|credits|billing|free.?tier|moderation|flagged",
  "country|region|network settings|request not allowed",
  "access to (the |this )?model|model .{0,80}(blocked|disabled|access denied)|not been used in project",
)

/** The address is wrong. Often it is the one that a server shows, without the path at which models answer. */
export const noSuchPage = oneOf(
  "^\\W*((404|detail|error|file|page|path|resource|route)\\W+)*not found\\W*$",
  "^(unexpected endpoint|invalid url|no route|cannot post)\\b",
)

/** Most answer 404 and name the model. Some do neither. */
export const noSuchModel = oneOf(
  "\\bmodel (does )?not (exist|found)|not a valid model|(invalid|unknown) model\\b|decommissioned|模型不存在",
)

/** Many local models can only talk, and their server refuses a request that declares tools. */
export const withoutTools = oneOf(
  "support.{0,10} (tools?\\b|function.?call)|enable-auto-tool-choice|tools param requires",
  "\\b(tools?|(tool|function).?call(s|ing)?)\\b\\W? (is|are) not (supported|enabled)",
)

/** The model wrote a call that its own server can't read. */
export const brokenCall = /tool_use_failed|pars(e|ing) (the )?tool.?call|failed to parse input at/i
