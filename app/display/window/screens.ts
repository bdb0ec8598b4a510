import { enterFullscreenIn, exitFullscreenIn, topWindow } from './fullscreen'

/** A monitor, in the coordinates of the whole desktop. */
export interface Monitor {
  left: number
  top: number
  width: number
  height: number
  isPrimary?: boolean
}

export interface ScreenDetails extends EventTarget {
  screens: Monitor[]
  currentScreen: Monitor
}

// Only some desktop browsers can place windows, and the standard types leave it out.
declare global {
  interface Window {
    getScreenDetails?: () => Promise<ScreenDetails>
  }
  interface Screen {
    isExtended?: boolean
    availLeft?: number
    availTop?: number
  }
}

export const isPhoneOrTablet = () => /Android|iPhone|iPad|iPod/i.test(navigator.userAgent)

export const sameScreen = (a: Monitor, b: Monitor) =>
  a.left === b.left && a.top === b.top && a.width === b.width && a.height === b.height

/** The customer's screen and the cashier's. */
export function chooseScreens({ screens, currentScreen }: Pick<ScreenDetails, 'screens' | 'currentScreen'>) {
  if (screens.length < 2) return {}
  const second =
    screens.find(({ isPrimary }) => isPrimary === false) ??
    screens.find(one => !sameScreen(one, currentScreen))
  const others = screens.filter(one => one !== second)
  return { second, primary: others.find(({ isPrimary }) => isPrimary) ?? others[0] }
}

/** Nothing where the person has refused it. */
export function askForScreens(asker: Window): Promise<ScreenDetails | undefined> | undefined {
  return asker.getScreenDetails?.().catch(error => {
    console.warn('[CustomerDisplay] screen list was not available:', error)
    return undefined
  })
}

/** Until the list of screens is known: as large as the till's, and to its right. */
export function guessSecondScreen(): Monitor {
  const { availLeft = 0, availTop = 0, width, height } = screen
  return { left: availLeft + width, top: availTop, width, height }
}

export const rectangleOf = ({ left, top, width, height }: Monitor) => ({
  left: Math.round(left),
  top: Math.round(top),
  width: Math.max(640, Math.round(width)),
  height: Math.max(480, Math.round(height)),
})

/** So that what the window shows covers the screen, and its frame lies beyond. */
export function coverScreenWithWindow(target: Window, monitor: Monitor): void {
  const { left, top, width, height } = rectangleOf(monitor)
  try {
    // Measured first: a window tells its new sizes only some time after it was moved.
    const sides = target.innerWidth ? Math.max(0, target.outerWidth - target.innerWidth) : 0
    const bar = target.innerHeight ? Math.max(0, target.outerHeight - target.innerHeight) : 0
    target.moveTo(left, top)
    target.resizeTo(width + sides, height + bar)
    if (sides || bar) target.moveTo(left - Math.round(sides / 2), top - bar)
  } catch (error) {
    console.warn('[CustomerDisplay] Could not cover the second screen:', error)
  }
}

/** Run by the display in its own window. Its till gives way. */
export async function moveDisplayToSecondScreen(): Promise<void> {
  const own = topWindow()
  const details = await askForScreens(own)
  const { second, primary } = details ? chooseScreens(details) : {}
  if (!second) return
  await exitFullscreenIn(own)
  const till: Window | null = own.opener
  if (till && !till.closed && primary) {
    await exitFullscreenIn(till)
    coverScreenWithWindow(till, primary)
  }
  coverScreenWithWindow(own, second)
  enterFullscreenIn(own, second)
  own.focus()
}
