/*
 * Finds, installs and confirms builds of the interface inside a native shell. The desktop shell
 * answers the check itself, while on Android the manifest is fetched and judged here. Installing
 * first refuses during open work, and a build that has started reports its version back to the
 * shell.
 */
import type { HttpPlugin, WebUiPlugin } from '../../foundation/shells/contract'
import {
  hasDesktopCapability,
  isAndroidPluginAvailable,
  nativeDevice,
} from '../../foundation/shells/nativeDevice'
import { APP_VERSION } from '../../foundation/version'
import { APPLYING, refuseDuringWork } from './refuseDuringWork'

// The shells keep builds of the interface themselves, and download, verify and switch them.

const VERSION_PATTERN = /^\d{1,8}\.\d{1,8}\.\d{1,8}$/
const MOST_BYTES = 41_943_040
const UNAVAILABLE = 'The Android UI update is unavailable.'

const isDesktop = () => hasDesktopCapability('webUiUpdate')
// The contract says what each plugin offers under its name.
const webUi = () => window.TavroPluginCore?.plugin('TavroWebUi') as WebUiPlugin
const http = () => window.TavroPluginCore?.plugin('TavroHttp') as HttpPlugin

export const isNativeWebUiUpdateSupported = () => isDesktop() || isAndroidPluginAvailable('TavroWebUi')

/**
 * Tests the form of the current version alone, so the caller has to check the candidate. The
 * numeric comparison puts 1.10.0 above 1.9.0, which plain text order would not.
 */
function isVersionNewer(candidate: string, current: string): boolean {
  return VERSION_PATTERN.test(current) && candidate.localeCompare(current, 'en', { numeric: true }) > 0
}

export async function checkNativeWebUiUpdate(
  currentVersion: string,
): Promise<{ version: string; available: boolean }> {
  if (isDesktop()) return nativeDevice.webUiCheck()
  const url = import.meta.env.VITE_ANDROID_UI_MANIFEST_URL
  if (!url) throw new Error(UNAVAILABLE)
  const [{ status, data }, { versionCode = 0 }] = await Promise.all([
    http().request({
      url,
      method: 'GET',
      headers: { Accept: 'application/json', 'Cache-Control': 'no-cache' },
      responseType: 'json',
      disableRedirects: true,
      connectTimeout: 5_000,
      readTimeout: 5_000,
    }),
    nativeDevice.getInfo(),
  ])
  // Object(null) is an empty object, so an empty answer fails the checks below instead of breaking
  // here.
  const { version, minimum_app_version_code: leastCode, sha256, size_bytes: size } = Object(data)
  const isSound =
    status === 200 &&
    VERSION_PATTERN.test(version) &&
    /^[0-9a-f]{64}$/.test(sha256) &&
    [leastCode, size].every(count => Number.isInteger(count) && count >= 1) &&
    size <= MOST_BYTES
  if (!isSound) throw new Error(UNAVAILABLE)
  // A build that needs a newer app is named but not available: with leastCode 12 and versionCode
  // 11 the result is false. A missing versionCode counts as 0, below any leastCode that passed the
  // checks.
  return { version, available: leastCode <= versionCode && isVersionNewer(version, currentVersion) }
}

export async function applyNativeWebUiUpdate(): Promise<{ updated: boolean }> {
  await refuseDuringWork('updating')
  // Android gets one call and its answer is handed on. The desktop goes through staging, applying
  // and loading the page below.
  if (!isDesktop()) return webUi().update()
  const { version } = await nativeDevice.webUiStage()
  if (!version) return { updated: false }
  // Staging may take long enough for a sale to begin, so this is asked again right before the
  // switch.
  await refuseDuringWork(APPLYING)
  await nativeDevice.webUiApply({ version })
  const address = new URL(location.href)
  address.searchParams.delete('ui-update-failed')
  // With a hash the browser would only scroll.
  address.hash = ''
  location.replace(address)
  return { updated: true }
}

/** A shell that does not hear this takes the new interface for broken. */
export function notifyNativeWebUiReady(): void {
  if (!isNativeWebUiUpdateSupported()) return
  const started = { version: APP_VERSION }
  void (isDesktop() ? nativeDevice.webUiReady(started) : webUi().ready(started)).catch(() => undefined)
}
