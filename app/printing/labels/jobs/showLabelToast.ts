/*
 * Hands label messages to the app's toasts and picks the text for a caught error.
 */
import { showToast } from '../../../foundation/events'

export function showLabelToast(
  message: string,
  type: 'info' | 'success' | 'error' = 'info',
  duration = 3_000,
) {
  showToast(message, { type, duration })
}

/**
 * An `Error` with an empty message gets the fallback too, as does a thrown value that is no
 * `Error`.
 */
export const messageOf = (error: unknown, fallback: string) =>
  (error instanceof Error && error.message) || fallback
