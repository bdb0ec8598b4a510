/*
 * Works the customer display from a till's window. The requests run inside that page, because the
 * token they need lies in its `localStorage`, so the till has to be signed in first. `pairDisplay`
 * trades this token for another one that opens the display, `cartSender` leaves a socket open in
 * the till's page for later carts, and `addDisplayMedia` uploads a file drawn in the browser and
 * gives the status of the answer.
 */
import type { Page } from '@playwright/test'
import { expect } from './test'

/** Makes a window the display of the till that is signed in at the other, with all its motion. */
export async function pairDisplay(till: Page, display: Page): Promise<void> {
  const token = await till.evaluate(async () => {
    const headers = { Authorization: `Bearer ${localStorage.getItem('tavro_app_token')}` }
    return (await (await fetch('/api/v1/customer-display/token', { method: 'POST', headers })).json()).token
  })
  // A `Device` starts its browser with reduced motion, so this is lifted before the display loads.
  await display.emulateMedia({ reducedMotion: 'no-preference' })
  await display.goto(`/app/?customer_display=1&token=${token}`)
  await expect(display.getByText('Waiting for items…')).toBeVisible()
}

/** Gives the function that sends carts as the till of this window would. */
export async function cartSender(till: Page) {
  const socket = await till.evaluateHandle(async () => {
    const token = localStorage.getItem('tavro_app_token')
    const socket = new WebSocket(`ws://${location.host}/api/v1/sync/ws?token=${token}`)
    // The first message proves that the socket is open; `send` would throw while it is still
    // connecting.
    await new Promise(resolve => socket.addEventListener('message', resolve))
    return socket
  })
  // The socket cannot leave the page, so the function keeps a handle to it, and only the carts
  // travel, in the order given.
  return (...carts: object[]) =>
    socket.evaluate((socket, carts) => {
      for (const cart of carts) socket.send(JSON.stringify({ type: 'customer_display_cart', cart }))
    }, carts)
}

/** Uploads a photo, or a video of two seconds, made on the spot. */
export function addDisplayMedia(till: Page, type: 'image' | 'video', role = 'side'): Promise<number> {
  return till.evaluate(
    async ([type, role]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 720, height: 960 })
      const pen = canvas.getContext('2d')
      const paint = () => {
        if (pen) pen.fillStyle = `hsl(${Math.random() * 360} 40% 40%)`
        pen?.fillRect(0, 0, 720, 960)
      }
      paint()
      const file = await new Promise<Blob | null>(resolve => {
        if (type === 'image') return canvas.toBlob(resolve)
        const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' })
        // A canvas stream gets a new frame only when something is painted, hence a new colour
        // every 100 ms.
        const frames = setInterval(paint, 100)
        // Without a time slice the recorder hands over its data once, after `stop`, and that
        // settles the promise.
        recorder.ondataavailable = ({ data }) => resolve(data)
        recorder.start()
        setTimeout(() => {
          clearInterval(frames)
          recorder.stop()
        }, 2000)
      })
      const body = new FormData()
      body.set('role', role)
      body.set('file', file ?? '')
      const headers = { Authorization: `Bearer ${localStorage.getItem('tavro_app_token')}` }
      return (await fetch('/api/v1/customer-display/media', { method: 'POST', headers, body })).status
    },
    [type, role] as const,
  )
}
