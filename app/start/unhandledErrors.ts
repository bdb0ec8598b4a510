import { isStaleChunkError, reloadForStaleChunk } from '../foundation/errors/staleFiles'
import { logger } from '../foundation/logger/logger'
import { isSaleInThisWindow } from '../foundation/saleInProgress'

const mentions = (text: unknown, words: string[]) => words.some(word => String(text ?? '').includes(word))

/** What nobody caught is logged as critical. Known noise does not reach the browser's console as well. */
export function reportUnhandledErrors(): void {
  window.addEventListener('error', event => {
    const { error, message, filename, lineno, colno } = event
    console.error('[Global Error Handler] Unhandled error:', error)
    logger.critical('Unhandled error in the page', error, {
      extraData: { filename, lineno, colno, message, globalError: true },
    })
    if (mentions(error?.message, ['ResizeObserver', 'Non-Error promise rejection', 'Script error'])) {
      event.preventDefault()
    }
  })

  window.addEventListener('unhandledrejection', event => {
    const { reason } = event
    const isLeftMedia =
      reason?.name === 'AbortError' &&
      mentions(reason.message, [
        'play() request was interrupted because the media was removed from the document',
      ])
    // A file that an update has replaced is no fault of the program: reload, or wait for the network. What failed
    // here may be mere preparation, for which no sale is cut in half.
    const isMended = () => !navigator.onLine || (!isSaleInThisWindow() && reloadForStaleChunk())
    if (isLeftMedia || (isStaleChunkError(reason) && isMended())) {
      event.preventDefault()
      return
    }
    console.error('[Global Error Handler] Unhandled promise rejection:', reason)
    logger.critical('Unhandled promise rejection', reason, {
      extraData: { promiseRejection: true, reason: String(reason) },
    })
    if (mentions(reason?.message, ['NetworkError', 'Failed to fetch', 'timeout'])) event.preventDefault()
  })
}
