import { listPrintAddresses } from './addressBook'
import { openDeviceBook } from './deviceBook'
import { isOnServer } from './printAddress'

const EVERY_MS = 60_000

/** Other devices number their boxes by what this one has printed: it must not wait until the screen is opened again. */
export function startAddressSync(businessId: number | null): (() => void) | undefined {
  if (businessId === null) return
  const book = openDeviceBook(businessId)
  async function sendWaiting() {
    const isWaiting =
      Object.values(book.readWaiting()).some(list => list.length > 0) ||
      book.readAddresses().some(({ id }) => !isOnServer(id))
    if (isWaiting) await listPrintAddresses(book)
  }
  const send = () => void sendWaiting().catch(error => console.warn('[addressPrinting] sync failed:', error))
  const timer = setInterval(send, EVERY_MS)
  addEventListener('online', send)
  send()
  return () => {
    clearInterval(timer)
    removeEventListener('online', send)
  }
}
