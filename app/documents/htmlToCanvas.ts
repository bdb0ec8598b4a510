import { readDataUrl } from '../foundation/readDataUrl'
import { withTimeLimit } from '../storage/database/requests'
import { withScripts } from './scriptFonts'

const PATIENCE_MS = 3_000

/** In pixels of a screen, 96 to the inch. */
interface Size {
  width: number
  height: number
  /** Pixels of the canvas for each of them. With two, letters stay sharp on paper. */
  scale?: number
}

/**
 * HTML as a picture on white, so that every script looks as it does on screen. It brings its own styles, uses the
 * fonts of the device and `PAGE_SCRIPTS`, and runs no scripts.
 */
export async function htmlToCanvas(html: string, size: Size): Promise<HTMLCanvasElement> {
  const { page, remove } = await layOutHtml(html, size)
  try {
    const drawing = await drawPage(page, size)
    const context = whiteSheet(size)
    context.drawImage(drawing, 0, 0, size.width, size.height)
    return context.canvas
  } finally {
    remove()
  }
}

/** Lays HTML out of sight, for those who measure it before it is drawn. */
export async function layOutHtml(html: string, { width, height }: Size) {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-same-origin')
  frame.tabIndex = -1
  frame.ariaHidden = 'true'
  frame.style.cssText = `position:fixed;left:-10000px;top:0;border:0;width:${width}px;height:${height}px`
  // The frame would wait for its pictures without a limit, so they come after it has loaded.
  frame.srcdoc = '<!doctype html><title>Page</title><body style="margin:0;overflow:hidden">'
  await new Promise(resolve => {
    frame.onload = resolve
    document.body.append(frame)
  })
  const page = frame.contentDocument as Document // of our own origin
  page.body.innerHTML = await withScripts(html)
  // Fonts are asked for by the first layout, and change what is measured.
  page.body.getBoundingClientRect()
  const parts = Promise.allSettled([page.fonts.ready, ...Array.from(page.images, embed)])
  await withTimeLimit(parts, PATIENCE_MS, '').catch(() => {})
  return { page, remove: () => frame.remove() }
}

/** A drawing fetches nothing, not even from our own server. */
async function embed(image: HTMLImageElement): Promise<void> {
  if (!image.src.startsWith('data:')) image.src = await readDataUrl(await (await fetch(image.src)).blob())
  await image.decode()
}

/** The browser draws a page only from within a picture. */
export async function drawPage(page: Document, { width, height }: Size): Promise<HTMLImageElement> {
  const content = new XMLSerializer().serializeToString(page.body)
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${content}</foreignObject></svg>`
  const image = new Image()
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  await image.decode()
  // Its fonts come a moment later, and until then its letters are drawn as nothing.
  await new Promise(resolve => setTimeout(resolve))
  return image
}

export function whiteSheet({ width, height, scale = 2 }: Size): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('This page is too large to be drawn.')
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.scale(scale, scale)
  return context
}
