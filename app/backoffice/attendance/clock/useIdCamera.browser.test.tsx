/*
 * Checks that turning picks the right camera although the hook was given a list without ids or
 * names. The mocked device list stays nameless until a camera is asked for, so only a list read
 * anew at the turn can lead to "Door".
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../../../ui/testing'
import { useIdCamera } from './useIdCamera'

test('of two cameras that have told no names before one was allowed, the other one can be chosen', async () => {
  // With no side stored the hook starts at "Rear", the button that is clicked below.
  localStorage.clear()
  let names = ['', '']
  const asked: unknown[] = []
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockImplementation(async () =>
    names.map(deviceId => ({ kind: 'videoinput', deviceId, label: deviceId }) as MediaDeviceInfo),
  )
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async wish => {
    names = ['Desk', 'Door']
    asked.push(Reflect.get(Object(wish?.video), 'deviceId'))
    return document.createElement('canvas').captureStream()
  })
  function Turning() {
    const { side, turn } = useIdCamera([{ deviceId: '', label: '' }])
    return (
      <button type="button" onClick={turn}>
        {side}
      </button>
    )
  }
  show(<Turning />)
  await expect.poll(() => asked.length).toBeGreaterThan(0)
  await page.getByRole('button', { name: 'Rear' }).click()
  // Neither name has a word for the front, so the last camera of the list is taken for that side.
  await expect.poll(() => asked.at(-1)).toEqual({ exact: 'Door' })
  await expect.element(page.getByRole('button', { name: 'Front' })).toBeVisible()
})
