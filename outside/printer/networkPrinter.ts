import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'

/** Stands in for a printer in the shop's network: it takes raw bytes, from one caller at a time. */
export async function startNetworkPrinter() {
  let isBusy = false
  const server = createServer(socket => {
    socket.on('error', () => {})
    if (isBusy || printer.fault === 'hangsUp') return void socket.resetAndDestroy()
    isBusy = true
    const parts: Buffer[] = []
    socket.on('data', part => parts.push(Buffer.from(part)))
    socket.on('end', () => {
      printer.jobs.push(Buffer.concat(parts))
      isBusy = false
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const printer = {
    host: '127.0.0.1',
    port: (server.address() as AddressInfo).port, // a text only for pipes
    /** What each connection brought. */
    jobs: [] as Buffer[],
    fault: '' as '' | 'hangsUp',
    switchOff: () => void server.close(),
  }
  return printer
}
