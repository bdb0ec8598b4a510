/*
 * Saves the installers of the gateway apps, each tied to its published SHA-256. `checkable` first
 * refuses an app without a digest. In a browser `download` then fetches the file, compares the
 * digest and saves it; the native shells are instead handed the token, file name and digest.
 * Failures reject, which leaves it to the caller's `act` to show them.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { GATEWAY_PATH, type GatewayAppFile } from '../../../../common/messages/gateway'
import { Refusal } from '../../../../common/refusal'
import { saveFile } from '../../../documents/files'
import { getAPIConfig } from '../../../foundation/api'
import { nativeDevice, supportsNativeApkDownload } from '../../../foundation/shells/nativeDevice'
import { APP_SLOT } from '../../../foundation/slot'
import { requireToken, SmsGatewayError } from '../smsGatewayService'

const APK_TYPE = 'application/vnd.android.package-archive'

/** A program is never saved without a digest to hold it against. */
function checkable(app: GatewayAppFile | null) {
  // Catches a missing app as well as an empty digest.
  if (!app?.sha256) throw new Refusal('This app has not been published on this server.')
  // The version becomes part of a file name, so other characters are dropped: '1.4.0 (beta)' turns
  // into '1.4.0beta'. If nothing remains, the callers use a name without a version.
  return { sha256: app.sha256, version: app.version.replace(/[^\w.-]/g, '') }
}

async function download(
  path: string,
  type: string,
  file: { fileName: string; sha256: string },
): Promise<void> {
  const headers = { Authorization: `Bearer ${await requireToken()}`, Accept: APK_TYPE }
  // `no-store` keeps an older cached build from being held against the new digest. The `catch`
  // sees only requests that got no answer; an error status resolves and is handled below.
  const answer = await fetch(getAPIConfig().baseURL + GATEWAY_PATH + path, {
    headers,
    cache: 'no-store',
  }).catch(() => {
    throw new Refusal('The server cannot be reached. Check the connection and try again.')
  })
  // An error body that is not JSON becomes null, so the status is still reported.
  if (!answer.ok) throw new SmsGatewayError(answer.status, await answer.json().catch(() => null))
  // The whole file is held in memory, because its digest must be known before anything is saved.
  const bytes = new Uint8Array(await answer.arrayBuffer())
  // `bytesToHex` writes lower case, so a digest published in capitals has to be lowered to match.
  if (bytesToHex(sha256(bytes)) !== file.sha256.toLowerCase())
    throw new Refusal('The download is damaged and was not saved. Open this page again and retry.')
  await saveFile(new Blob([bytes], { type }), file.fileName)
}

export async function downloadAndroidApp(app: GatewayAppFile | null): Promise<unknown> {
  const { version, sha256 } = checkable(app)
  const file = { fileName: version ? `Tavro-${version}.apk` : 'Tavro.apk', sha256 }
  if (!supportsNativeApkDownload()) return download('/android-apk', APK_TYPE, file)
  return nativeDevice.downloadApk({
    token: await requireToken('Sign in before downloading the Android app.'),
    ...file,
  })
}

export async function downloadWindowsApp(app: GatewayAppFile): Promise<unknown> {
  const { version, sha256 } = checkable(app)
  const file = { fileName: `tavro-${APP_SLOT}-windows-${version || 'setup'}.exe`, sha256 }
  // The bridge on `window` marks the desktop shell; without it the file goes the browser's way.
  if (!window.TavroDesktopBridge) return download('/windows-app', 'application/octet-stream', file)
  const token = await requireToken('Sign in before downloading the Windows app.')
  return nativeDevice.downloadWindowsApp({ token, ...file })
}
