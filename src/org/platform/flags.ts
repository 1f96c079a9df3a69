/** What the page runs in, read once when it loads. Without a page (workers, tests in Node) it is a plain browser. */
export const platformFlags = readPlatform()

function readPlatform() {
  const agent = globalThis.document ? globalThis.navigator.userAgent : ""
  const desktopApp = "hostMessenger" in globalThis
  // A tablet's Safari calls itself a Mac.
  const iOS = /iPhone|iPad|iPod/.test(agent) || (!desktopApp && /Macintosh/.test(agent) && navigator.maxTouchPoints > 1)
  // Chrome on a large Android tablet calls itself a Linux desktop. On a laptop with such a processor and a touch screen, the
  // first pointer is the trackpad.
  const desktopSite = !desktopApp && /X11; Linux/.test(agent) && /arm|aarch/.test(navigator.platform)
  const android = /Android/.test(agent) || (desktopSite && matchMedia("(pointer: coarse)").matches)
  const macOS = !iOS && /Macintosh/.test(agent)
  const windows = /Windows/.test(agent)
  const linux = !android && /Linux|CrOS/.test(agent)
  const chrome = /Chrome\//.test(agent)
  const phoneApp = (iOS || android) && "phoneShell" in globalThis
  return {
    /** Inside the desktop host's window. */
    desktopApp,
    /** Inside any app package rather than a web browser. */
    packagedApp: desktopApp || phoneApp,
    /** Touch screens: larger targets, sheets in place of drop-down menus, fewer themes. */
    mobileLayout: !desktopApp && (iOS || android),
    nativeIOS: phoneApp && iOS,
    nativeAndroid: phoneApp && android,
    iOS,
    android,
    macOS,
    windows,
    linux,
    safari: !chrome && /Safari\//.test(agent),
    firefox: /Firefox\//.test(agent),
    chrome,
    /** The page only shows a part of itself inside another page. */
    embedMode: false,
    /** Ctrl+A selects all in an item's text, as on Windows. */
    ctrlSelectAll: linux,
  }
}
