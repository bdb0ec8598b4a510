const LINE_PX = 16
const SCROLLBAR_SHOWN_MS = 1_000
const SCROLLS = /auto|scroll|overlay/

let wheelInstalled = false
let activityInstalled = false

/** A vertical wheel moves horizontal strips without a visible scrollbar; a mouse has no other way to move them. */
export function installHorizontalWheelScroll(): void {
  if (wheelInstalled) return
  wheelInstalled = true
  window.addEventListener('wheel', scrollStrip, { passive: false })
}

function scrollStrip(event: WheelEvent): void {
  if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.shiftKey) return
  if (event.deltaY === 0 || Math.abs(event.deltaX) > Math.abs(event.deltaY)) return
  const strip = findStrip(event.target)
  if (!strip) return
  const unitPx = { [event.DOM_DELTA_LINE]: LINE_PX, [event.DOM_DELTA_PAGE]: strip.clientWidth }[
    event.deltaMode
  ]
  const before = strip.scrollLeft
  strip.scrollLeft += event.deltaY * (unitPx ?? 1)
  // At its end the strip leaves the wheel to the page.
  if (strip.scrollLeft !== before) event.preventDefault()
}

function findStrip(target: EventTarget | null): Element | null {
  let element = target instanceof Element ? target : null
  while (element && element !== document.body && element !== document.documentElement) {
    // The sizes first: they rule out nearly every element, and styles cost more.
    if (element.scrollWidth > element.clientWidth + 1) {
      const style = getComputedStyle(element)
      if (SCROLLS.test(style.overflowX)) {
        const isTaller = element.scrollHeight > element.clientHeight + 1
        if (isTaller && SCROLLS.test(style.overflowY)) return null
        if (isScrollbarHidden(element, style)) return element
      }
    }
    element = element.parentElement
  }
  return null
}

function isScrollbarHidden(element: Element, style: CSSStyleDeclaration): boolean {
  return (
    element.hasAttribute('data-hscroll') ||
    style.getPropertyValue('scrollbar-width') === 'none' ||
    getComputedStyle(element, '::-webkit-scrollbar').display === 'none'
  )
}

/** The menu shows its scrollbar only while it moves. Pages scroll with the window, whose bar is the browser's. */
export function installScrollbarActivity(): void {
  if (activityInstalled) return
  activityInstalled = true
  const timers = new WeakMap<Element, number>()
  const show = ({ target }: Event) => {
    if (!(target instanceof Element) || !target.matches('.drawer__entries')) return
    target.classList.add('is-scrollbar-active')
    clearTimeout(timers.get(target))
    timers.set(
      target,
      window.setTimeout(() => target.classList.remove('is-scrollbar-active'), SCROLLBAR_SHOWN_MS),
    )
  }
  document.addEventListener('scroll', show, { capture: true, passive: true })
}
