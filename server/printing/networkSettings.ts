import { BlockList, isIPv4 } from 'node:net'
import { isPort, type PrinterNetwork } from '../../common/printers/networkPrinter'

export const PRIVATE_NETWORKS = { '10.0.0.0': 8, '172.16.0.0': 12, '192.168.0.0': 16, '127.0.0.0': 8 }

/** The whole range lies in a network that does not reach beyond a building. */
const isPrivate = (address: string, bits: number) =>
  Object.entries(PRIVATE_NETWORKS).some(([start, ownBits]) => {
    const network = new BlockList()
    network.addSubnet(start, ownBits)
    return bits >= ownBits && bits <= 32 && network.check(address)
  })

/** From "192.168.1.0/24, 10.0.0.7" and "9100-9109". A text is the sentence that says what is wrong with them. */
export function readPrinterNetwork(addresses: string, portRange: string): PrinterNetwork | string {
  for (const entry of addresses.split(',')) {
    const [, address = '', bits = '32'] = /^([\d.]+)(?:\/(\d+))?$/.exec(entry.trim()) ?? []
    if (!isIPv4(address) || !isPrivate(address, Number(bits)))
      return `NETWORK_PRINTERS takes addresses of a private network, such as 192.168.1.0/24, not "${entry.trim()}".`
  }
  const [first = '', last = first] = (portRange || '9100-9109').split('-')
  if (!isPort(first) || !isPort(last))
    return 'NETWORK_PRINTER_PORTS must be a port or a range, such as 9100-9109.'
  return { addresses, ports: [Number(first), Number(last)] }
}
