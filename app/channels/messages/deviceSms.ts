/*
 * Opens WhatsApp or the message app on this device with a text filled in. For WhatsApp the native
 * bridge is tried first, then a link on handhelds, and on desktops the app with WhatsApp Web
 * behind it. For SMS the bridge is used where it can send, else a link. In the link cases the
 * person still has to send the message.
 */
import { normalizeSmsPhone } from '../../../common/text/phone'
import { openSite } from '../../foundation/openSite'
import { readSetting } from '../../foundation/settingsStore'
import { openWhatsAppViaNative } from '../../foundation/shells/pageBridge'
import { lsUnderscore } from '../../foundation/slot'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { hasMessageApp, isPhoneAgent, smsLink, whatsAppLinks } from './links'

const APP_OPENS_WITHIN_MS = 1600

/**
 * An unset or unknown setting counts as the ordinary WhatsApp.
 */
const getPreferredWhatsAppVariant = () =>
  readSetting(lsUnderscore('whatsapp_client_variant')) === 'whatsapp_business'
    ? 'whatsapp_business'
    : 'whatsapp'

/**
 * Touch alone is not enough: a touch laptop 1366 pixels wide counts as a desktop, a tablet 820
 * pixels wide as a handheld.
 */
const isPhoneLikeDevice = () =>
  isPhoneAgent(navigator.userAgent) ||
  (navigator.maxTouchPoints > 0 && matchMedia('(max-width: 1024px)').matches)

function follow(href: string): void {
  const link = Object.assign(document.createElement('a'), { href, rel: 'noopener noreferrer', hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
}

/**
 * The first try comes from a timer, long after the press, so the browser may block the tab. The
 * button in the dialog gives a fresh press for the second try.
 */
async function openWhatsAppWeb(address: string): Promise<void> {
  if (openSite(address)) return
  const text = 'The browser did not open WhatsApp by itself.'
  if (await confirmDialog({ title: 'Send the bill', text, confirm: 'Open WhatsApp Web' })) openSite(address)
}

/**
 * Kept so that the next call can remove the frame of the one before; at most one stays in the
 * page.
 */
let lastCall: HTMLIFrameElement | undefined

/**
 * Nothing tells whether the app is installed, except that the window loses the focus to it. It is called through a
 * frame: a link would use up the press, and the browser then open no tab.
 */
function openOnDesktop(links: { app: string; web: string }): void {
  lastCall?.remove()
  lastCall = Object.assign(document.createElement('iframe'), { src: links.app, hidden: true })
  document.body.append(lastCall)
  const settle = () => clearTimeout(timer)
  // A blur within 1600 ms is taken as the app opening and cancels this timer. Otherwise the
  // listener is removed, and the web version opens only if the window still has the focus: a
  // person who has moved elsewhere gets no tab.
  const timer = setTimeout(() => {
    window.removeEventListener('blur', settle)
    if (document.hasFocus()) void openWhatsAppWeb(links.web)
  }, APP_OPENS_WITHIN_MS)
  window.addEventListener('blur', settle, { once: true })
}

/** Without digits the person chooses the chat. */
export async function openWhatsAppChat(phoneDigits: string, text: string): Promise<void> {
  const variant = getPreferredWhatsAppVariant()
  try {
    if (await openWhatsAppViaNative({ phoneDigits, text, variant })) return
  } catch (error) {
    // A failing bridge is not the end: the links below are tried as if there were none.
    console.warn('[whatsappOpenService] native open failed, falling back:', error)
  }
  const links = whatsAppLinks(phoneDigits, text, navigator.userAgent, variant === 'whatsapp_business')
  if (isPhoneLikeDevice()) location.assign(links.handheld)
  else openOnDesktop(links)
}

export function canSendDeviceSms(): boolean {
  const bridge = window.TavroNativeBridge
  return !!(bridge?.supportsSms || bridge?.sendSms) || hasMessageApp(navigator.userAgent)
}

/** False when this device cannot, or the number is none. */
export async function openDeviceSms(typedPhone: string, text: string): Promise<boolean> {
  const phone = normalizeSmsPhone(typedPhone)
  if (!phone || !canSendDeviceSms()) return false
  const bridge = window.TavroNativeBridge
  if (bridge?.sendSms) {
    // Only an explicit `ok: false` is a failure; a bridge that answers nothing counts as having
    // opened the app.
    const answer = await bridge.sendSms({ phone, text })
    if (answer?.ok === false) throw new Error(answer.error || 'Could not open the message app')
  } else follow(smsLink(phone, text, navigator.userAgent))
  // True says that the text was handed over, not that it was sent: following a link gives no
  // answer.
  return true
}
