/*
 * Finds out whether a network printer can be reached, by sending it a sample receipt. The server's
 * answer is final; only when the server itself is unreachable does `probe` try from the browser,
 * with ever weaker evidence: a status request, a print request, then a bare look at the address.
 * Success can therefore mean a printed slip or mere contact, and the message tells which.
 */
import { NETWORK_TEST_PATH, type NetworkAddress } from '../../../../common/printers/networkPrinter'
import { normalizeReceiptSettings } from '../../../../common/receipt/receiptSettings'
import { isLoopbackHost } from '../../../../common/text/publicOrigin'
import { callServer } from '../../../foundation/api'
import type { PrintResult } from '../../dispatch/printResult'
import { toBase64, toByteText } from '../../dispatch/transports/byteText'
import { callService } from '../../dispatch/transports/localPrintService'
import { prepareReceiptBytes } from '../../receipts/escpos/prepareReceiptBytes'
import { testReceipt } from '../testReceipt'

/** With `isUnchecked` nothing speaks against the printer, and nothing for it. */
export type NetworkTest = PrintResult & { isUnchecked?: boolean }

/**
 * Holds for each request by itself: status and print may take 5 s each and the last look 4 s, so a
 * probe can last about 14 s.
 */
const PATIENCE_MS = 5_000
const GLANCE_MS = 4_000

const reachable = (message: string) => ({ success: true, message })

/** Sends a slip the way that receipts will go: through the server. Only without it the browser tries by itself. */
export async function testNetworkPrinter(address: NetworkAddress): Promise<NetworkTest> {
  const receipt = testReceipt([['Network Test', 1, 0]], {
    paymentMethod: 'Test',
    footer: 'Network printer connection test',
  })
  const slip = prepareReceiptBytes(receipt, normalizeReceiptSettings(null), 80)
  const body = { connection_string: `${address.host}:${address.port}`, command: toBase64(slip) }
  const answer = await callServer<PrintResult>(NETWORK_TEST_PATH, { body })
  if (answer.ok) return answer.data
  return answer.failure === 'unreachable' ? probe(address, slip) : { success: false, message: answer.message }
}

/** A browser can only ask over HTTP, which some printers speak. */
async function probe({ host, port }: NetworkAddress, slip: Uint8Array): Promise<NetworkTest> {
  async function ask(path: string, init: RequestInit = {}) {
    // The clock starts when the signal is made, so each request needs its own.
    const signal = AbortSignal.timeout(PATIENCE_MS)
    const response = await callService({ host, port: String(port) }, path, { ...init, signal })
    // A body that is not JSON, or is `null`, becomes an empty object, so its fields can be read
    // without further checks.
    const reply = (await response.json().catch(() => null)) ?? {}
    return { isOk: response.ok, reply, saysYes: reply.ok === true || reply.success === true }
  }

  const state = await ask('/status').catch(() => null)
  // An OK status is not enough, since any web server may give one. The body must agree, and the
  // mere presence of `pos_printer` counts, whatever its value.
  if (
    state?.isOk &&
    (state.saysYes || state.reply.status === 'online' || state.reply.pos_printer !== undefined)
  ) {
    return reachable('Network printer is online')
  }

  // Kept rather than returned at once: the last look may still find the address alive, and this
  // reason is shown only if it does not.
  let message: string
  try {
    const { isOk, reply, saysYes } = await ask('/print', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ type: 'pos', content: toByteText(slip) }),
    })
    const isPrinted = saysYes || reply.status === 'success'
    if (isOk) return reachable(isPrinted ? 'Test print sent successfully' : 'Printer responded successfully')
    message = reply.message || 'Printer did not accept print request'
  } catch (error) {
    const isLate = error instanceof Error && error.name === 'TimeoutError'
    message = isLate ? 'Connection timed out' : 'Network test failed'
  }

  const signal = AbortSignal.timeout(GLANCE_MS)
  // With `no-cors` the response is opaque, without a readable status or body; it proves only that
  // something answered.
  const glance = await fetch(`http://${host}:${port}`, { mode: 'no-cors', signal }).catch(() => null)
  if (glance?.type === 'opaque') return reachable('Reachable (limited browser response)')
  // Browsers keep an HTTPS page from fetching plain HTTP on the LAN, so failure there proves
  // nothing. On an HTTP page, or for a loopback host, it counts as a real failure.
  if (location.protocol !== 'https:' || isLoopbackHost(host)) return { success: false, message }
  return {
    ...reachable('Browser blocked direct LAN check (HTTPS). Continue and test after adding.'),
    isUnchecked: true,
  }
}
