import { showToast } from '../../../foundation/events'

export const showStatus = (message: string, isSuccess = true) =>
  showToast(message.toUpperCase(), { type: isSuccess ? 'success' : 'error', duration: 3000 })

export const showFailure = (error: unknown, lead = 'ERROR: ') =>
  showStatus(lead + ((error instanceof Error && error.message) || 'UNKNOWN ERROR'), false)
