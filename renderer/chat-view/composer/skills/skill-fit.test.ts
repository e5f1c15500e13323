import { expect, test } from "vitest"
import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { asksForCommentReply, asksForImage, mentionsSkill } from "./intent.ts"
import { skillFitsPrompt } from "./skill-fit.ts"

const invoices = "# Invoices\nCompare supplier-invoices with orders.\n比较发票和订单"

test.each([
  ["invoice-check", "/invoice-check  ", true],
  ["invoice-check", "Do the supplier's orders match?", true],
  ["invoice-check", "Please create the orders using this", false],
  ["invoice-check", "Orders, orders, orders", false],
  ["invoice-check", "ok", true],
  ["invoice-check", "请比较订单", true],
  ["invoice-check", "天气怎么样", false],
  ["lumarix-short-video-post", "Post it on Douyin", true],
  ["lumarix-short-video-post", "Post it on Kuaishou", false],
  ["lumarix-short-video-post", "reply", false],
])("the skill %s fits the prompt %j: %s", (name, text, fits) => {
  const skill = { name, description: "" } as QuickAccessSkill
  expect(skillFitsPrompt(skill, text, invoices)).toBe(fits)
})

test.each([
  ["image2 of a cat", "image"],
  ["An image 2 in a sentence", ""],
  ["请用image 2", "image"],
  ["myimage2 请", ""],
  ["画一只猫的LOGO", "image"],
  ["画一只很大很大很大很大很大很大的猫的图片", ""],
  ["Reply to the comments on Douyin", "comments"],
  ["Reply to the comments", ""],
  ["Which skill is it?", "skill"],
  ["My skills", ""],
])("the prompt %j asks for: %s", (text, wanted) => {
  const requested = [asksForImage(text) && "image", asksForCommentReply(text) && "comments"]
  expect([...requested, mentionsSkill(text) && "skill"].filter(Boolean).join()).toBe(wanted)
})
