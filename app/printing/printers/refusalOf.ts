import { parseNetworkAddress, refusalFor } from '../../../common/printers/networkPrinter'
import { aboutServer } from '../../foundation/aboutServer'
import type { Printer } from './printer'

/** Why this server would not call a network printer; null where it would, and for every other printer. */
export function refusalOf({ type, connection }: Pick<Printer, 'type' | 'connection'>): string | null {
  const { network_printers } = aboutServer.read()
  const address = type === 'network' && parseNetworkAddress(connection)
  return address && network_printers !== undefined ? refusalFor(network_printers, address) : null
}
