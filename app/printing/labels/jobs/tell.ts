import { showToast, type ToastOptions } from '../../../foundation/events'

/** Takes the place of the message before it: "Sending…" does not stay beside "Printed". */
export const tell = (message: string, type: ToastOptions['type'] = 'info', duration = 3_000) =>
  showToast(message, { type, duration, topic: 'stickers' })
