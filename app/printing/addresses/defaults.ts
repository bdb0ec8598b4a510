// Read when the application is built.

/** The sender where no business name is known. */
export const defaultSenderShopName: string = import.meta.env.VITE_SENDER_NAME || 'MY SHOP'
export const PHONE_1: string = import.meta.env.VITE_SENDER_PHONE_1 ?? ''
export const PHONE_2: string = import.meta.env.VITE_SENDER_PHONE_2 ?? ''
/** In the title of the standalone page. */
export const OWNER_NAME: string = import.meta.env.VITE_SENDER_OWNER ?? ''
/** In the corner of every label. */
export const WEB_ADDRESS: string = import.meta.env.VITE_SENDER_WEB_ADDRESS ?? ''
