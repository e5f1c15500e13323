import { expect, test } from "vitest"
import { normaliseProxyPatch } from "./proxy-settings.ts"
import { normaliseProxyUrl } from "./proxy-url.ts"

test.each([
  ["127.0.0.1:7890", "http://127.0.0.1:7890"],
  ["socks5:127.0.0.1:1080", "socks5://127.0.0.1:1080"],
  ["HTTP://Proxy.Example:80/", "http://proxy.example"],
  ["http://proxy.example/path/", "http://proxy.example/path/"],
  ["me:100%@p%40ss@proxy.example:3128", "http://me:100%25%40p%40ss@proxy.example:3128"],
  ["COMPANY\\me:p/a#s?s%b5@proxy.example:3128", "http://COMPANY%5Cme:p%2Fa%23s%3Fs%25b5@proxy.example:3128"],
  ["  ", ""],
])("the proxy URL %s is normalised to %s", (text, url) => {
  expect(normaliseProxyUrl(text)).toBe(url)
})

test.each(["ftp://proxy.example", "http://", "socks5://", "a b"])("the proxy URL %s is rejected", text => {
  expect(() => normaliseProxyUrl(text)).toThrow("Invalid proxy URL")
})

test("only the proxy's fields in a patch are normalised", () => {
  expect(normaliseProxyPatch({ theme: "dark", proxyAllServer: "a:1", proxyBypassRules: " x " })).toEqual({
    theme: "dark",
    proxyAllServer: "http://a:1",
    proxyBypassRules: "x",
  })
})
