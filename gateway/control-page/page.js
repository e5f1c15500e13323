const main = document.querySelector("main")
const away = document.querySelector("#away")
let shown = ""

async function refresh() {
  // Browsers don't send the part after "#", so the key is in no log.
  const token = new URLSearchParams(location.hash.slice(1)).get("token") ?? ""
  for (const link of document.links) link.hash = location.hash
  try {
    const headers = { Authorization: `Bearer ${token}` }
    const content = await (await fetch(`/content${location.pathname}`, { headers })).text()
    // Unchanged content isn't replaced, so that readers keep their scroll position and selection.
    if (content !== shown) main.innerHTML = content
    shown = content
    away.hidden = true
  } catch {
    away.hidden = false
  }
}

for (const link of document.links) if (link.pathname === location.pathname) link.ariaCurrent = "page"
addEventListener("hashchange", refresh)
setInterval(() => document.hidden || refresh(), 5000)
refresh()
