/** Painters work in printer dots, from the corner of the element's own unturned box. */
export type Surface = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

export interface Size {
  width: number
  height: number
}

/** It is read back at once, which a detour through the graphics card only slows. */
export function createSurface({ width, height }: Size): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('Failed to render barcode label layer')
  return context
}

export function clipTo(context: Surface, { width, height }: Size): void {
  context.beginPath()
  context.rect(0, 0, width, height)
  context.clip()
}

/** On the screen, in place of something that cannot be shown. */
export function paintNotice(context: Surface, { width, height }: Size, notice: string): void {
  context.fillStyle = '#eee'
  context.fillRect(0, 0, width, height)
  context.fillStyle = '#555'
  context.font = `${Math.min(16, height * 0.7, (width * 1.5) / notice.length)}px sans-serif`
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillText(notice, width / 2, height / 2, width)
}
