import { showToast, type ToastOptions } from '../../../foundation/events'

/** These screens show one message at a time. */
export const tell = (message: string, type: ToastOptions['type'] = 'info', duration = 3_000) =>
  showToast(message, { type, duration, topic: 'stickers' })
