/*
 * Checks the translations against English: the same keys, the same placeholders and line breaks,
 * and no text left in English unless it is listed. The JSON files and the menu labels are first
 * flattened to pairs of a full key and a text, so that the tests can compare plain lists. The
 * lists must match exactly, so an entry too many fails just like a missing one.
 */
import { expect, test } from "vitest"
import { type MenuLabels, menuLabels } from "../../common/menu-labels.ts"

type Texts = { [key: string]: string | string[] | Texts }
type Translation = "zh" | "ja" | "ru"

/** The languages whose files are complete. */
const completeLanguages: Translation[] = ["zh", "ja", "ru"]

/**
 * One matching character is enough. Japanese also accepts Han characters, so a text written in
 * kanji alone counts as translated.
 */
const ownScript = {
  zh: /\p{Script=Han}/u,
  ja: /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u,
  ru: /\p{Script=Cyrillic}/u,
}

/**
 * The pattern matches both the folders of the languages, as in `./ja/chat.json`, and the extra
 * files, as in `./extra/ja.json`. Loading is eager because the tests read the contents
 * synchronously.
 */
const files = import.meta.glob<Texts>("./*/*.json", { eager: true, import: "default" })

/** Names, labels and examples that are the same as in English. */
const keptInEnglish: Record<"everywhere" | Translation, string> = {
  everywhere: `
    settings:chatRuntime.acp settings:aiProviders.dialog.codePlanMode settings:aiProviders.dialog.userAgent
    settings:aiProviders.dialog.userAgentPlaceholder settings:aiProviders.dialog.fallbackModelIdsPlaceholder
    settings:aiProviders.protocols.openaiCompletions settings:aiProviders.protocols.openaiResponses
    settings:gateway.proxyAllServer settings:about.appName settings:about.github
    setup:provider.codePlanMode setup:provider.protocols.openaiCompletions
    setup:provider.protocols.openaiResponses setup:defaultSkills.opencode.name
    channels:account.idLabel channels:meta.telegram.fields.botToken.placeholder
    channels:meta.dingtalk.fields.clientId.label channels:meta.dingtalk.fields.clientId.placeholder
    channels:meta.dingtalk.fields.clientSecret.label channels:meta.feishu.fields.appId.placeholder
    channels:meta.wecom.fields.botId.placeholder channels:meta.imessage.fields.serverUrl.placeholder
    channels:meta.matrix.fields.homeserver.placeholder channels:meta.mattermost.fields.serverUrl.placeholder
    channels:meta.googlechat.fields.serviceAccountKey.placeholder
    channels:meta.qqbot.fields.appId.label channels:meta.qqbot.fields.clientSecret.label
    agents:settingsDialog.modelIdPlaceholder dreams:phases.rem skills:detail.sections.hooks
    skills:marketplace.sourceFennory skills:marketplace.sourceLumarix
    dashboard:pid dashboard:imageGeneration.openAiRelay.apiKeyPlaceholder`,
  zh: `
    common:sidebar.agents settings:developer.cli chat:composer.gatewayStatus
    agents:title agents:modelLine agents:createDialog.namePlaceholder agents:settingsDialog.agentIdLabel
    agents:settingsDialog.modelLabel agents:settingsDialog.modelProviderLabel
    dashboard:imageGeneration.agentColumn dashboard:imageGeneration.openAiRelay.apiKey
    business:auth.brandSubtitle`,
  ja: `
    common:sidebar.agents settings:developer.cli settings:developer.doctor
    chat:executionGraph.branchLabel chat:composer.skillButton
    channels:meta.feishu.fields.appId.label channels:meta.feishu.fields.appSecret.label
    channels:meta.msteams.fields.appId.label channels:meta.msteams.fields.appPassword.label
    agents:title agents:defaultBadge agents:modelLine agents:channelsLine agents:createDialog.namePlaceholder
    agents:settingsDialog.title agents:settingsDialog.agentIdLabel agents:settingsDialog.modelLabel
    agents:settingsDialog.modelProviderLabel agents:settingsDialog.channelsTitle knowledge:newNote.fileName
    dreams:title dreams:diary.title dreams:phases.title dreams:phases.light dreams:phases.deep
    dashboard:billing.paymentAlipay dashboard:billing.paymentWeChat dashboard:billing.paymentOrmicoin`,
  ru: `
    common:sidebar.brantlixDreams settings:developer.doctor settings:about.faq chat:composer.skillButton
    channels:meta.feishu.fields.appId.label channels:meta.feishu.fields.appSecret.label
    channels:meta.msteams.fields.appId.label channels:meta.msteams.fields.appPassword.label
    channels:meta.wecom.fields.botId.label channels:meta.wecom.fields.secret.label
    channels:meta.matrix.fields.accessToken.label channels:meta.line.fields.channelAccessToken.label
    channels:meta.line.fields.channelSecret.label channels:meta.mattermost.fields.botToken.label
    knowledge:newNote.fileName dreams:title dreams:diary.title dreams:actions.backfill dreams:actions.dedupe
    dreams:actions.repair dreams:phases.light dreams:phases.deep dashboard:imageGeneration.openAiRelay.apiKey
    dashboard:billing.paymentAlipay dashboard:billing.paymentWeChat dashboard:billing.paymentOrmicoin`,
}

/** Returns all texts by their full key, such as "chat:acp.copy". In a list, the key ends with the index. */
function flatten(texts: Texts | string[] | MenuLabels, prefix: string): [string, string][] {
  // A string ends the recursion, and anything else adds a part to the prefix. `Object.entries`
  // gives the indices of an array as keys, so `{ steps: ["A", "B"] }` with the prefix `x:` becomes
  // `x:steps.0` and `x:steps.1`.
  return Object.entries(texts).flatMap(([key, value]) =>
    typeof value === "string" ? [[prefix + key, value]] : flatten(value, `${prefix}${key}.`),
  )
}

function catalogOf(language: "en" | Translation): [string, string][] {
  // The slash after the language keeps out `./extra/en.json`, which `extrasOf` reads.
  const paths = Object.keys(files).filter(path => path.startsWith(`./${language}/`))
  // The slice turns `./ja/chat.json` into the namespace `chat`: it cuts the five characters of
  // `./ja/` and the five of `.json`. This works only for language codes of two letters.
  return [
    ...paths.flatMap(path => flatten(files[path]!, `${path.slice(5, -5)}:`)),
    ...flatten(menuLabels[language], "menu:"),
  ]
}

/**
 * An extra file holds several namespaces at its top level, where a file in a language's folder
 * holds just one. The resulting keys have the same form as those of `catalogOf`. Each language
 * needs such a file, since `Object.entries` throws on undefined.
 */
function extrasOf(language: "en" | Translation): [string, string][] {
  const namespaces = Object.entries(files[`./extra/${language}.json`]!) as [string, Texts][]
  return namespaces.flatMap(([namespace, texts]) => flatten(texts, `${namespace}:`))
}

/**
 * In a map, the last entry for a key wins, so a text from the catalog replaces an extra one with
 * the same key. The map therefore hides duplicates.
 */
const allTexts = (language: "en" | Translation) => new Map([...extrasOf(language), ...catalogOf(language)])
const english = allTexts("en")

test.each(completeLanguages)(
  "the language %s has each text once, and the same texts as English",
  language => {
    // Stays a list instead of using `allTexts`, so that a key found in both sources appears twice
    // and fails the comparison.
    const own = [...catalogOf(language), ...extrasOf(language)].map(([key]) => key)
    // A copy for each language, since the exceptions below change it and `english` must stay as it
    // is for the other tests.
    const expected = new Set(english.keys())
    if (language === "zh") {
      // No page shows these texts, and the Chinese files lack them.
      for (const key of expected) if (key.startsWith("dashboard:recentTokenHistory.")) expected.delete(key)
      // Lists count from 0, so this is the fifth instruction. The Chinese files must have it.
      expected.add("channels:meta.feishu.instructions.4")
    }
    expect(own.toSorted()).toEqual([...expected].toSorted())
  },
)

test.each(completeLanguages)("texts in the language %s keep placeholders and line breaks", language => {
  // Collects the marks in sorted order, because translations may put them in a different order.
  // For example, `{{count}} files\n` gives the line break and then `{{count}}`. A mark that occurs
  // twice must occur twice in the translation too.
  const marks = (text = "") => text.match(/\{\{\w+\}\}|\n/g)?.toSorted() ?? []
  // Skips keys that English lacks, since there is nothing to compare them with. The test of the
  // keys deals with those.
  const own = [...allTexts(language)].filter(([key]) => english.has(key))
  // The key stands beside the marks so that a failure shows which text is wrong.
  expect(own.map(([key, text]) => [key, marks(text)])).toEqual(
    own.map(([key]) => [key, marks(english.get(key))]),
  )
})

test.each(completeLanguages)("the language %s has no English texts except the listed ones", language => {
  const inEnglish = [...allTexts(language)].filter(([key, text]) => {
    // Removes the placeholders first, as their names are Latin letters and would make a translated
    // text look English.
    const words = text.replace(/\{\{\w+\}\}/g, "")
    // A text counts as English in two cases: it has Latin letters but none of its own script, such
    // as `API key`, or it has four Latin words in a row, even next to translated words. A text
    // such as `42` passes. Links to documentation are exempt in all languages, the `business`
    // namespace in all but Chinese.
    return (
      !key.endsWith(".docsUrl") &&
      !(language !== "zh" && key.startsWith("business:")) &&
      ((/[a-z]/i.test(words) && !ownScript[language].test(words)) || /[a-z]+( [a-z]+){3}/i.test(words))
    )
  })
  // The lists start with a line break, so without `trim` the first entry would be an empty key. A
  // key must leave its list once its text is translated, and it may not stand in both the common
  // list and that of the language.
  const expected = `${keptInEnglish.everywhere} ${keptInEnglish[language]}`.trim().split(/\s+/)
  expect(inEnglish.map(([key]) => key).toSorted()).toEqual(expected.toSorted())
})
