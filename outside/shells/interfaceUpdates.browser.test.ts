import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { checkNativeWebUiUpdate } from '../../app/agent/update/nativeWebUi'
import { UpdateService } from '../../app/agent/update/updateService'
import { updateState } from '../../app/agent/update/updateState'
import { isSaleInProgress, markSaleInProgress } from '../../app/foundation/saleInProgress'
import { installAndroidShell } from './androidShell'
import { installWindowsShell } from './windowsShell'

/**
 * The size is 40 × 1024 × 1024 bytes. The table below expects it to be accepted and one byte more
 * to be refused.
 */
const MANIFEST = {
  version: '1.7.10',
  minimum_app_version_code: 5,
  sha256: 'a'.repeat(64),
  size_bytes: 41_943_040,
}
const UNAVAILABLE = 'The Android UI update is unavailable.'
const asked = (): string[] => Reflect.get(window, 'shellCalls').map(({ name }: { name: string }) => name)

/**
 * Only `status` is taken out; whatever else a row gives replaces the field of that name in
 * MANIFEST.
 */
function onAndroid({ status = 200, ...manifest }: Record<string, unknown> = {}) {
  vi.stubEnv('VITE_ANDROID_UI_MANIFEST_URL', 'https://shop.test/app/android-ui/manifest.json')
  const answers = {
    getInfo: { versionCode: 5 },
    request: { status, data: { ...MANIFEST, ...manifest } },
    update: { updated: false },
  }
  installAndroidShell({ updatesInterface: true, methods: Object.keys(answers), answers })
}

afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
  window.TavroPluginCore = undefined
  window.TavroDesktopBridge = undefined
})

// As text, '1.7.9' sorts after '1.7.10', so the first row needs a comparison of the parts as
// numbers. An app version that is too low gives a plain `false`, while a manifest that breaks a
// rule gives an error.
test.each([
  ['1.7.9', {}, true],
  ['1.7.10', {}, false],
  ['1.8.0', {}, false],
  ['native', {}, false],
  ['1.7.9', { minimum_app_version_code: 6 }, false],
  ['1.7.9', { size_bytes: 41_943_041 }, UNAVAILABLE],
  ['1.7.9', { sha256: 'A'.repeat(64) }, UNAVAILABLE],
  ['1.7.9', { status: 302 }, UNAVAILABLE],
])('Android at %s with %j: %s', async (current, manifest, outcome) => {
  onAndroid(manifest)
  const checked = checkNativeWebUiUpdate(current).then(
    ({ available }) => available,
    ({ message }) => message,
  )
  expect(await checked).toBe(outcome)
})

test.each([
  ['Android', () => onAndroid(), 'update'],
  ['Windows', () => installWindowsShell({ capabilities: ['webUiUpdate'] }), 'webUiStage'],
])(
  'the %s shell is not asked to update during a sale, and once for two presses after it',
  async (_name, install, call) => {
    install()
    const service = new UpdateService()
    const endSale = markSaleInProgress()
    // Ends the sale even if an expectation before `endSale()` fails.
    onTestFinished(endSale)
    await expect(service.reloadApp()).rejects.toThrow('Finish the current sale before updating.')
    expect(asked()).toEqual([])
    endSale()
    await expect.poll(isSaleInProgress).toBe(false)
    expect(await Promise.all([service.reloadApp(), service.reloadApp()])).toEqual([false, false])
    expect(asked()).toEqual([call])
  },
)

test('a return to the window checks every two minutes at most, a request at once', async () => {
  // Only the date stands still. Timers stay real, so that waiting code goes on.
  vi.useFakeTimers({ toFake: ['Date'] })
  installWindowsShell({ capabilities: ['webUiUpdate'], nextInterface: '9.0.0' })
  const service = new UpdateService()
  // The clock reaches 0, 60, 60 and 180 seconds. Focus at 60 adds no check, the manual request at
  // the same moment does, and focus exactly 120 seconds after that does again.
  for (const [afterMs, reason, checks] of [
    [0, 'init', 1],
    [60_000, 'focus', 1],
    [0, 'manual', 2],
    [120_000, 'focus', 3],
  ] as const) {
    vi.setSystemTime(Date.now() + afterMs)
    await service.checkForUpdate(reason)
    expect(asked(), reason).toHaveLength(checks)
  }
  expect(updateState.getState()).toMatchObject({ pendingUpdate: true, latestVersion: '9.0.0' })
})
