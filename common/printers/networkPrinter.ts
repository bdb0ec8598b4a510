// A browser cannot open a raw connection, so the server carries its jobs to the printers of the shop's network.

export const NETWORK_PRINT_PATH = '/po/modules/pos_v3.1/api/print_receipt.php'
/** For a printer that is not saved yet. */
export const NETWORK_TEST_PATH = '/api/v1/printers/network-test'

export const USUAL_PRINTER_PORT = 9100

const NO_NETWORK_PRINTING =
  'This server prints on no network printer. Whoever runs it sets NETWORK_PRINTERS to their addresses.'

const NOT_AMONG_PRINTERS =
  'This address is not among the printers that the server may reach. Whoever runs it adds it to NETWORK_PRINTERS.'

export interface NetworkAddress {
  host: string
  port: number
}

/** Where a server may send print jobs. Any member can type an address, so the server's owner draws the line. */
export interface PrinterNetwork {
  /** As "192.168.1.0/24, 10.0.0.7". */
  addresses: string
  ports: [first: number, last: number]
}

const IPV4 = /^\d+\.\d+\.\d+\.\d+$/
const numberOf = (address: string) => address.split('.').reduce((sum, part) => sum * 256 + Number(part), 0)

function isAmong(addresses: string, address: string): boolean {
  return addresses.split(',').some(entry => {
    const [start = '', bits = 32] = entry.trim().split('/')
    const size = 2 ** (32 - Number(bits))
    return Math.floor(numberOf(address) / size) === Math.floor(numberOf(start) / size)
  })
}

/** Why a server with these printers calls none at this address, or null. A name has to be looked up first. */
export function refusalFor(network: PrinterNetwork | null, { host, port }: NetworkAddress): string | null {
  if (!network) return NO_NETWORK_PRINTING
  const [first, last] = network.ports
  if (port < first || port > last) return `Port ${port} is no printer port on this server. Try ${first}.`
  return IPV4.test(host) && !isAmong(network.addresses, host) ? NOT_AMONG_PRINTERS : null
}

export const isPort = (text: string) => /^\d{1,5}$/.test(text) && Number(text) >= 1 && Number(text) <= 65_535

/** The sentence for a typed host that is none. */
export function hostFault(host: string): string | false {
  if (!host.trim()) return 'Enter printer IP or host'
  return !/^[a-z\d.-]{1,253}$/i.test(host.trim()) && 'Use a valid host or IP address'
}

export const portFault = (port: string) => !isPort(port.trim()) && 'Port must be 1-65535'

/** Reads "192.168.1.50:9100", where the port may be missing; null for anything else. */
export function parseNetworkAddress(text: string): NetworkAddress | null {
  const [host = '', port = String(USUAL_PRINTER_PORT), ...rest] = text.split(':')
  return hostFault(host) || portFault(port) || rest.length > 0
    ? null
    : { host: host.trim(), port: Number(port) }
}
