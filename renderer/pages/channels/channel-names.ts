import i18next from "i18next"
import { isKnownChannel, metaOf } from "./catalog.ts"

/** Returns the type itself for an unknown messenger. */
export const getChannelDisplayName = (channelType: string) =>
  isKnownChannel(channelType) ? metaOf(channelType).name : channelType

/**
 * Returns the account's name. The default account is called "default" until it gets another name, and that is
 * translated.
 */
export const getAccountDisplayName = ({ accountId, name }: { accountId: string; name: string }) =>
  accountId === "default" && name === accountId ? i18next.t("channels:account.mainAccount") : name
