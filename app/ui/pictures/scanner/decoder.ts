import { isLowEndDevice } from '../../../foundation/performance'
import { whenIdle } from '../../../foundation/whenIdle'
import { FORMATS, type FoundCode, largestCode } from './codes'

/** The text of the largest code in a frame; empty for none. */
export type Decoder = (frame: HTMLVideoElement | HTMLCanvasElement) => Promise<string>

declare const BarcodeDetector: {
  getSupportedFormats(): Promise<string[]>
  new (options: { formats: string[] }): { detect(frame: ImageBitmapSource): Promise<FoundCode[]> }
}

let loading: Promise<Decoder> | null = null

/** The device's own decoder where it has one, else ours. One load serves the page; a failed one is tried again. */
export function loadBarcodeScannerLibrary(): Promise<Decoder> {
  loading ??= builtInDecoder()
    .catch(decoderInWorker)
    .catch(error => {
      loading = null
      throw error
    })
  return loading
}

/** For screens from which the scanner is often opened. Returns how to call it off. */
export function preloadBarcodeScannerLibrary(): () => void {
  const load = () => isLowEndDevice() || loadBarcodeScannerLibrary().catch(() => {})
  return whenIdle(load, { atLatestMs: 1200, otherwiseMs: 80 })
}

async function builtInDecoder(): Promise<Decoder> {
  const supported = await BarcodeDetector.getSupportedFormats()
  // An empty list makes it throw, as does a browser without the name.
  const detector = new BarcodeDetector({ formats: FORMATS.filter(format => supported.includes(format)) })
  return async frame => largestCode(await detector.detect(frame))
}

/** Searching a frame would hold up the keys of the till several times a second. */
async function decoderInWorker(): Promise<Decoder> {
  const worker = new Worker(new URL('./decoder.worker.ts', import.meta.url), { type: 'module' })
  const isReady = await new Promise(resolve => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = () => resolve(false)
  })
  if (!isReady) {
    worker.terminate()
    throw new Error('The scanner could not be loaded. Please check the connection and open it again.')
  }
  return async frame => {
    const picture = await createImageBitmap(frame)
    const { port1, port2 } = new MessageChannel()
    return new Promise<string>(resolve => {
      port1.onmessage = ({ data }) => resolve(data)
      worker.postMessage(picture, [picture, port2])
    }).finally(() => port1.close())
  }
}
