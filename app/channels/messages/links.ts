/**
 * Builds `sms:` and WhatsApp links as plain strings and opens nothing. The user agent decides
 * which form a device gets.
 */
const WEB_URL: string = import.meta.env.VITE_WHATSAPP_WEB_URL || 'https://web.whatsapp.com'
const CHAT_URL: string = import.meta.env.VITE_WHATSAPP_CHAT_URL || 'https://api.whatsapp.com'

const isIos = (agent: string) => /iPhone|iPad|iPod/i.test(agent)

export const isPhoneAgent = (agent: string) =>
  isIos(agent) || /Android|webOS|BlackBerry|IEMobile|Opera Mini/i.test(agent)

/** Tablets have none. */
export const hasMessageApp = (agent: string) =>
  /iPhone|iPod/i.test(agent) || (/Android/i.test(agent) && /Mobile/i.test(agent))

export const smsLink = (digits: string, text: string, agent: string) =>
  `sms:+${digits}${isIos(agent) ? '&' : '?'}body=${encodeURIComponent(text)}`

export function whatsAppLinks(digits: string, text: string, agent: string, isBusinessApp: boolean) {
  // Empty digits drop the whole `phone=` part, so 'a' gives `text=a` and not `phone=&text=a`.
  const query = `${digits ? `phone=${digits}&` : ''}text=${encodeURIComponent(text)}`
  const app = `whatsapp://send?${query}`
  const chat = `${CHAT_URL}/send?${query}`
  // The fallback is the chat link encoded once more, which keeps it a single value among the `;`
  // separated fields. A space in the text is `%20` in the link and `%2520` here.
  const intent = `intent:${chat}#Intent;scheme=https;package=com.whatsapp.w4b;S.browser_fallback_url=${encodeURIComponent(chat)};end`
  const onAndroid = isBusinessApp ? intent : app
  const elsewhere = isIos(agent) && !isBusinessApp ? app : chat
  return { app, web: `${WEB_URL}/send?${query}`, handheld: /Android/i.test(agent) ? onAndroid : elsewhere }
}
