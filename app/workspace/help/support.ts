import { internationalPhone } from '../../../common/text/phone'

// Part of the build, so that a shop has them when its server cannot be reached. Each is '' where none is set.

export const SUPPORT_PHONE_DISPLAY: string = import.meta.env.VITE_SUPPORT_PHONE ?? ''
export const SUPPORT_EMAIL: string = import.meta.env.VITE_SUPPORT_EMAIL ?? ''
const messagingNumber: string = import.meta.env.VITE_SUPPORT_WHATSAPP || SUPPORT_PHONE_DISPLAY

const GREETING = encodeURIComponent('Hi, I need help with Tavro.')

export const CALL_ADDRESS = SUPPORT_PHONE_DISPLAY && `tel:${internationalPhone(SUPPORT_PHONE_DISPLAY)}`
export const CHAT_ADDRESS =
  messagingNumber && `https://wa.me/${internationalPhone(messagingNumber).slice(1)}?text=${GREETING}`
export const MAIL_ADDRESS = SUPPORT_EMAIL && `mailto:${SUPPORT_EMAIL}?subject=Tavro%20Help%20Request`
