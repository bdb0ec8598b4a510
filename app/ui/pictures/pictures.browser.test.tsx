/*
 * Runs the photo list, the camera dialog and the scanner in a real browser, with getUserMedia
 * replaced by a stream from a canvas. The tests cover the order and limit of added photos, refused
 * files, the release of the camera, and its fallbacks. The last two check the scanner's parts
 * without its dialog: which reads count, and what text drawn codes give.
 */
import '../ui.css'
import { toCanvas } from 'bwip-js/browser'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../testing'
import { CameraDialog } from './CameraDialog'
import { PhotoList } from './PhotoList'
import { ScanDialog } from './ScanDialog'
import { createReadTracker } from './scanner/codes'
import { loadBarcodeScannerLibrary } from './scanner/decoder'

afterEach(() => vi.restoreAllMocks())

/** A camera of 720 by 1280. Gives every track that it has handed out. */
function plugCamera(opening: (wish?: MediaStreamConstraints) => unknown = () => {}): MediaStreamTrack[] {
  // Returned while still empty and filled at each opening, so a test has to look at it later.
  const tracks: MediaStreamTrack[] = []
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async wish => {
    // A test can delay the camera here with a promise, or refuse it by throwing.
    await opening(wish)
    const canvas = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 })
    const stream = canvas.captureStream()
    canvas.getContext('2d')?.fillRect(0, 0, 720, 1280)
    tracks.push(...stream.getTracks())
    return stream
  })
  return tracks
}

/**
 * The length is checked because every is true for an empty list, which would pass before any
 * camera had opened.
 */
const isOff = (tracks: MediaStreamTrack[]) =>
  tracks.length > 0 && tracks.every(track => track.readyState === 'ended')
const button = (name: string) => page.getByRole('button', { name, exact: true })
const doNothing = () => {}

/**
 * Reports during rendering, so the test sees each list that PhotoList is given back.
 */
function Form({ onChange = doNothing }: { onChange?: (photos: string[]) => void }) {
  const [photos, setPhotos] = useState<string[]>([])
  onChange(photos)
  return <PhotoList label="Photos" kind="product" value={photos} onChange={setPhotos} most={2} camera={{}} />
}

test('photos in quick succession all join the list, square, as far as there is room', async () => {
  const tracks = plugCamera()
  let photos: string[] = []
  show(<Form onChange={now => (photos = now)} />)
  await button('Take photo').click()
  // Above 1 means that the video has a current frame, without which capturePhoto returns null.
  await expect.poll(() => document.querySelector('video')?.readyState).toBeGreaterThan(1)
  // The clicks are dispatched without waiting in between, so that the later photos arrive while
  // the first is still being prepared.
  for (let press = 0; press < 3; press++)
    button('Capture')
      .element()
      .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await expect.element(page.getByRole('alert'), { timeout: 20_000 }).toHaveTextContent('There is room for 2')
  const { width, height } = await createImageBitmap(await (await fetch(photos[1] ?? '')).blob())
  // The limit of 2 drops the third photo. A square from 720 by 1280 is 720 wide, and the longest
  // side of 1280 does not shrink it.
  expect([photos.length, width, height]).toEqual([2, 720, 720])
  await button('Delete photo').first().click()
  await button('Done').click()
  expect(photos).toHaveLength(1)
  await expect.poll(() => isOff(tracks)).toBe(true)
})

test('one wrong file refuses the whole choice', async () => {
  // Stands in for the browser's file chooser: it fills the input and reports the change at once.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    // Script cannot construct a FileList, but a DataTransfer provides one.
    const choice = new DataTransfer()
    for (const type of ['image/png', 'application/pdf']) choice.items.add(new File(['x'], 'bill', { type }))
    this.files = choice.files
    this.dispatchEvent(new Event('change'))
  })
  show(<Form />)
  await button('Add photos').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Please select only image files')
})

test('a camera that opens after its dialog has closed is switched off', async () => {
  let allow = doNothing
  // The promise runs its function at once, so allow already holds resolve when the camera is asked
  // for.
  const asking = new Promise<void>(resolve => (allow = resolve))
  const tracks = plugCamera(() => asking)
  show(<CameraDialog onCaptured={doNothing} onClose={doNothing} />)(null)
  allow()
  await expect.poll(() => isOff(tracks)).toBe(true)
})

test('the scanner tries the rear and then the front camera before it gives up', async () => {
  // A set drops repeated wishes yet keeps the order in which they first came.
  const wishes = new Set<unknown>()
  plugCamera(wish => {
    wishes.add(Object(wish?.video).facingMode)
    throw new DOMException('Permission denied')
  })
  show(<ScanDialog onDetected={doNothing} onClose={doNothing} />)
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Permission denied. Unable to access camera.')
  expect([...wishes]).toEqual(['environment', 'user'])
})

test('a code counts at its second read in a row, and then nothing does for a moment', () => {
  const track = createReadTracker(900)
  // The reads before 900 are ignored. A at 900 is only a candidate, and B replaces it; the empty
  // read at 1100 does not break the row, so B counts at 1200. That brings quiet until 2400, when B
  // has to start anew.
  const reads = [
    ['A', 0],
    ['A', 140],
    ['A', 900],
    ['B', 1000],
    ['', 1100],
    [' B', 1200],
    ['B', 1300],
    ['B', 2400],
    ['B', 2500],
  ] as const
  expect(reads.filter(([code, at]) => track(code, at)).map(([, at]) => at)).toEqual([1200, 2500])
})

// The first UPC-E stands for 042100005264 and the second for 012300000451, so they take the first
// and the second of the SHORT_FORMS.
test.each([
  ['ean8', '96385074'],
  ['upca', '036000291452'],
  ['upce', '04252614'],
  ['upce', '01234531'],
  ['code128', 'GV-1234'],
  ['datamatrix', 'Tea 400 g'],
])('%s is read as a hand scanner reads it', async (bcid, text) => {
  const canvas = document.createElement('canvas')
  toCanvas(canvas, { bcid, text, scale: 3, padding: 20, backgroundcolor: 'FFFFFF' })
  // Uses whichever decoder this browser loads, its own or the one in the worker.
  expect(await (await loadBarcodeScannerLibrary())(canvas)).toBe(text)
})
