import { readFileSync } from 'node:fs'
import { test as base, expect } from '@playwright/test'
import { Device, type DeviceOptions } from './device'

export { expect }

/**
 * Journeys say what staff do, by the words they see:
 *
 *     test('a sale is kept through a restart without a network', async ({ newDevice }) => {
 *       const till = await newDevice()
 *       await till.page.goto('/app/')
 *       await till.goOffline()
 *       await till.restart()
 *
 * All journeys share one server and run side by side, so each takes its own names and phone numbers (`newPhone`).
 */
export const test = base.extend<{
  newDevice: (kind?: 'till' | 'phone', options?: DeviceOptions) => Promise<Device>
}>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads from this pattern that nothing else is needed.
  newDevice: async ({}, use, info) => {
    const devices: Device[] = []
    await use(async (kind, options) => {
      const device = await Device.start(kind, options)
      devices.push(device)
      return device
    })
    for (const [index, { page }] of devices.entries())
      if (info.status !== info.expectedStatus)
        await page.screenshot({ path: info.outputPath(`device-${index + 1}.png`) }).catch(() => {})
    await Promise.all(devices.map(device => device.end()))
  },
})

/** A Sri Lankan mobile number without its +94 that no other journey uses. */
export function newPhone(): string {
  return `77${Math.floor(Math.random() * 10_000_000)
    .toString()
    .padStart(7, '0')}`
}

/** The code in the newest text message to this number (+94771234567). Ask when the screen says that it was sent. */
export async function codeSentTo(phone: string): Promise<string> {
  const codes = () =>
    readFileSync(process.env.E2E_SERVER_OUTPUT ?? '', 'utf8')
      .split('\n')
      .filter(line => line.startsWith(`sms to ${phone}: `))
      .map(line => line.slice(`sms to ${phone}: `.length).match(/\d{6}/)?.[0])
  await expect.poll(() => codes().length, { message: `a text message to ${phone}` }).toBeGreaterThan(0)
  return codes().at(-1) ?? ''
}
