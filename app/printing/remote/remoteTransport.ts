import { toBase64 } from '../dispatch/transports/byteText'
import type { PrinterOn, Transport } from '../dispatch/transports/transport'
import { DRAWER_PULSE } from '../receipts/escpos/commands'
import { encodeRelayCommands } from './printJob'
import { sendRemotePrint } from './sendRemotePrint'

/** Finished bytes travel as a report's: the printing device hands them on as they are. */
export const remoteTransport = ({ userId }: PrinterOn<'remote'>): Transport => ({
  print: bytes => sendRemotePrint(userId, 'print_xreport', { commands: encodeRelayCommands(bytes) }),
  openDrawer: () => sendRemotePrint(userId, 'cash_open', { command: toBase64(DRAWER_PULSE) }),
})
