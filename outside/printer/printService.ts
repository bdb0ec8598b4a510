import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { escapeHtml } from '../../common/text/escapeHtml'
import { drawLabels } from './labelPrinter'
import { type Printed, readEscPos } from './readEscPos'
import { toPng } from './toPng'

/** Stands in for the print program on a shop's computer. What it was sent can be looked at under its address. */
export async function startPrintService(port = 0) {
  const service = {
    address: '',
    /** In place of printing it answers this, such as "Out of paper". */
    fault: '',
    jobs: [] as Printed[],
    /** The ZPL of each job for its label printer. */
    labels: [] as string[],
    close: () => server.close(),
  }
  const take = ({ type, content, command }: Record<string, string | undefined>) => {
    if (type === 'barcode' && /^\s*[\^~]/.test(content ?? '')) return void service.labels.push(content ?? '')
    const bytes =
      type === 'cash_drawer' ? Buffer.from(command ?? '', 'base64') : Buffer.from(content ?? '', 'latin1')
    service.jobs.push(readEscPos(bytes))
  }
  const server = createServer(async (request, response) => {
    response.setHeader('Access-Control-Allow-Origin', request.headers.origin ?? '*')
    response.setHeader('Access-Control-Allow-Headers', 'content-type')
    response.setHeader('Access-Control-Allow-Private-Network', 'true')
    if (request.method === 'OPTIONS') return response.writeHead(204).end()
    if (request.url === '/status') {
      return response.end(JSON.stringify({ status: 'online', pos_printer: true, barcode_printer: true }))
    }
    if (request.method === 'GET')
      return response.end(showPaper(service.jobs) + (await showLabels(service.labels)))
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part)
    const { fault } = service
    if (!fault) take(JSON.parse(Buffer.concat(parts).toString()))
    response.end(
      JSON.stringify(
        fault ? { ok: false, message: fault } : { ok: true, status: 'success', message: 'Printed' },
      ),
    )
  })
  await new Promise<void>(resolve => server.listen(port, '127.0.0.1', resolve))
  service.address = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return service
}

/** The newest slip first. */
function showPaper(jobs: readonly Printed[]): string {
  const slips = jobs.flatMap(job => job.slips).reverse()
  const pictures = slips.map(
    slip =>
      `<img alt="" src="data:image/png;base64,${toPng(slip).toString('base64')}"><pre>${escapeHtml([slip.text.trim(), ...slip.codes].join('\n'))}</pre>`,
  )
  const pulses = jobs.reduce((sum, job) => sum + job.drawerPulses, 0)
  return `<!doctype html><meta charset="utf-8"><meta http-equiv="refresh" content="3"><title>Paper</title>
<body style="background:#ddd;font-family:sans-serif"><p>${slips.length} slips, drawer opened ${pulses} times</p>${pictures.join('')}`
}

const drawn = new Map<string, Promise<Buffer[]>>()

/** The newest job first. The page asks again every few seconds, so each job is drawn once. */
async function showLabels(jobs: readonly string[]): Promise<string> {
  const pictures: string[] = []
  for (const zpl of [...jobs].reverse()) {
    const pages = drawn.get(zpl) ?? drawLabels(zpl).catch(() => [])
    drawn.set(zpl, pages)
    for (const png of await pages)
      pictures.push(`<p><img alt="" src="data:image/png;base64,${png.toString('base64')}">`)
  }
  return `<p>${pictures.length} pages of labels</p>${pictures.join('')}`
}
