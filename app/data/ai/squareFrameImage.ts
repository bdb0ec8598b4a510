/** The picture in the middle of a square that has the colour of its corners, as a PNG data address. */
export async function squareFrameImage(source: string): Promise<string> {
  const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', src: source })
  const isLoaded = await picture.decode().then(
    () => true,
    () => false,
  )
  const { naturalWidth: width, naturalHeight: height } = picture
  const side = Math.max(width, height)
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side })
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!isLoaded || !context) throw new Error('Failed to load image for 1:1 processing')

  const fill = (colour: string) => {
    context.fillStyle = colour
    context.fillRect(0, 0, side, side)
  }
  // A transparent corner would count as black.
  fill('#F0F0F0')
  context.drawImage(picture, 0, 0)
  const corners = [0, width - 1].flatMap(x => [0, height - 1].map(y => context.getImageData(x, y, 1, 1).data))
  const mean = (channel: number) => Math.round(corners.reduce((sum, one) => sum + (one[channel] ?? 0), 0) / 4)
  fill(`rgb(${mean(0)} ${mean(1)} ${mean(2)})`)
  context.drawImage(picture, Math.round((side - width) / 2), Math.round((side - height) / 2))
  return canvas.toDataURL('image/png')
}
