import { isCustomerDisplayMode } from '../../foundation/displayMode'
import { fetchCustomerDisplayToken } from '../pairing/tillCalls'
import {
  closeCustomerWindow,
  isWaitingForLink,
  loadCustomerWindow,
  openCustomerWindow,
  placeCustomerWindow,
} from './customerWindow'
import { exitFullscreenIn, onEveryPress } from './fullscreen'
import {
  askForScreens,
  chooseScreens,
  coverScreenWithWindow,
  guessSecondScreen,
  isPhoneOrTablet,
  type Monitor,
  type ScreenDetails,
  sameScreen,
} from './screens'

const LINK_AGAIN_MS = 10_000

type Reason = 'display' | 'no_second_display' | 'unsupported' | 'permission' | 'popup_blocked'
type Opening = { ok: true } | { ok: false; reason: Reason }

const failed = (reason: Reason): Opening => ({ ok: false, reason })

let secondScreen: Monitor | undefined
let areScreensRefused = false
let running: Promise<Opening> | undefined
let stopWaitingForPress: (() => void) | undefined
let linkTimer: ReturnType<typeof setTimeout> | undefined

const isScreenExtended = () => screen.isExtended ?? secondScreen !== undefined

const isTillWindow = () => window.top === window && !isCustomerDisplayMode()

function followScreens(this: ScreenDetails): void {
  secondScreen = chooseScreens(this).second
  if (!secondScreen) closeCustomerWindow()
}

/** A till that starts without a network has a black window until the server can be reached. */
async function giveLink(): Promise<void> {
  clearTimeout(linkTimer)
  if (!isWaitingForLink()) return
  try {
    loadCustomerWindow(await fetchCustomerDisplayToken())
  } catch (error) {
    linkTimer = setTimeout(() => giveLink().catch(() => {}), LINK_AGAIN_MS)
    throw error
  }
}

async function showOnSecondScreen(): Promise<Opening> {
  const details = await askForScreens(window)
  const { second, primary } = details ? chooseScreens(details) : {}
  secondScreen = second
  areScreensRefused = !details
  if (!details || !second) {
    // It may lie over the till, black.
    closeCustomerWindow()
    return failed(details ? 'no_second_display' : 'permission')
  }
  details.addEventListener('screenschange', followScreens)
  if (!openCustomerWindow(second)) {
    stopWaitingForPress = onEveryPress(() => void openCustomerDisplayOnSecondScreen().catch(() => {}))
    return failed('popup_blocked')
  }
  if (primary && sameScreen(details.currentScreen, second)) {
    await exitFullscreenIn(window)
    coverScreenWithWindow(window, primary)
  }
  placeCustomerWindow(second)
  await giveLink()
  return { ok: true }
}

/** To be called within a press, or the window waits for the next one. Fails when the server gives no link. */
export async function openCustomerDisplayOnSecondScreen(): Promise<Opening> {
  if (!isTillWindow()) return failed('display')
  stopWaitingForPress?.()
  if (screen.isExtended === false) {
    closeCustomerWindow()
    return failed('no_second_display')
  }
  if (!window.getScreenDetails) return failed('unsupported')
  // Before anything is awaited: the press would be over. Not where it would only flash up and take a scan's keys.
  if (!areScreensRefused) openCustomerWindow(secondScreen ?? guessSecondScreen())
  running ??= showOnSecondScreen().finally(() => {
    running = undefined
  })
  return running
}

/** True on a computer with a second screen, where the display is now being opened. */
export function tryOpenCustomerDisplay(): boolean {
  if (!isTillWindow() || isPhoneOrTablet() || !window.getScreenDetails || !isScreenExtended()) return false
  openCustomerDisplayOnSecondScreen().catch(() => {})
  return true
}

/** The second screen fills by itself, and shows a business only while somebody works in it. */
export function startSecondScreen(): () => void {
  tryOpenCustomerDisplay()
  return () => {
    stopWaitingForPress?.()
    closeCustomerWindow()
  }
}
