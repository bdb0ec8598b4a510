/*
 * Decodes frames away from the page's own thread. It first posts whether its program has loaded,
 * then answers each frame on the port that came with it.
 */
import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill'
import wasmAddress from 'zxing-wasm/reader/zxing_reader.wasm?url'
import { FORMATS, largestCode } from './codes'

// Left alone, the package would fetch its program from the internet.
prepareZXingModule({ overrides: { locateFile: () => wasmAddress }, fireImmediately: true }).then(
  () => self.postMessage(true),
  () => self.postMessage(false),
)

const detector = new BarcodeDetector({ formats: [...FORMATS] })

self.onmessage = async ({ data: frame, ports: [answer] }: MessageEvent<ImageBitmap>) => {
  // A failed search counts as no code, so the asker still gets its answer.
  const found = await detector.detect(frame).catch(() => [])
  frame.close()
  answer?.postMessage(largestCode(found))
}
