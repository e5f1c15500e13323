/**
 * JavaScript for `osascript` on macOS. Prints the programs that can open the file in its first argument, with their
 * icons if the second one is "icons".
 */
export const listOpenWithAppsScript = `
ObjC.import("AppKit")

const workspace = $.NSWorkspace.sharedWorkspace
const text = value => (value && !value.isNil() ? ObjC.unwrap(value) : "")

function iconOf(path) {
  try {
    const sourceOver = 2
    const pngFile = 4
    const image = $.NSImage.alloc.initWithSize($.NSMakeSize(32, 32))
    image.lockFocus
    workspace
      .iconForFile(path)
      .drawInRectFromRectOperationFraction($.NSMakeRect(0, 0, 32, 32), $.NSMakeRect(0, 0, 0, 0), sourceOver, 1)
    image.unlockFocus
    const bitmap = $.NSBitmapImageRep.imageRepWithData(image.TIFFRepresentation)
    const png = bitmap.representationUsingTypeProperties(pngFile, $.NSDictionary.dictionary)
    return text(png.base64EncodedStringWithOptions(0))
  } catch (error) {
    return ""
  }
}

function run(args) {
  const withIcons = args.length === 2 && args[1] === "icons"
  if (args.length !== 1 && !withIcons) return "[]"
  const file = $.NSURL.fileURLWithPath(args[0])
  const usual = workspace.URLForApplicationToOpenURL(file)
  const addresses = workspace.URLsForApplicationsToOpenURL(file)
  const programs = []
  for (let index = 0; index < addresses.count; index++) {
    const address = addresses.objectAtIndex(index)
    const bundle = $.NSBundle.bundleWithURL(address)
    if (bundle.isNil()) continue
    const nativeId = text(bundle.bundleIdentifier)
    const applicationPath = text(bundle.bundlePath)
    const name = applicationPath && text($.NSFileManager.defaultManager.displayNameAtPath(applicationPath))
    if (!nativeId || !applicationPath || !name) continue
    const isDefault = !usual.isNil() && Boolean(address.isEqual(usual))
    const iconPngBase64 = (withIcons && iconOf(applicationPath)) || undefined
    programs.push({ nativeId, name, applicationPath, isDefault, iconPngBase64 })
  }
  return JSON.stringify(programs)
}
`
