/*
 * Offers the Android app and, where the server has one, the Windows setup. Each button hands its
 * download to the section's `act`, so the saved notice appears only after the download has
 * resolved, and both are disabled while another action of the panel runs.
 */
import type { GatewayContexts } from '../../../../common/messages/gateway'
import { Button } from '../../../ui/controls/Button'
import { downloadAndroidApp, downloadWindowsApp } from './downloadApp'
import { Buttons, Help } from './Section'
import type { Act } from './usePanelActions'

/**
 * Bytes in a binary megabyte. Android sizes keep one decimal, so 15,728,640 bytes read as 15.0 MB;
 * Windows sizes are rounded up, so 2.1 becomes 3.
 */
const MB = 1_048_576
const ANDROID_SAVED = 'Android app downloaded. Install it over your current app to keep pairing.'
const WINDOWS_SAVED = 'Windows setup downloaded. Run it on your Windows computer.'

export function AppDownloads({ offer, act, isBusy }: { offer: GatewayContexts; act: Act; isBusy: boolean }) {
  // Without an Android build its row stays and a click ends in the refusal of
  // `downloadAndroidApp`; without a Windows build that whole part is hidden.
  const { android_app: android, windows_app: windows } = offer
  return (
    <div className="grid grid-cols-1 gap-2 border-t border-line pt-3.5">
      <p className="font-semibold">
        {android
          ? `${android.name} ${android.version} · ${(android.size_bytes / MB).toFixed(1)} MB`
          : 'Tavro SMS Gateway · Android app'}
      </p>
      <Buttons>
        <Button
          variant="quiet"
          disabled={isBusy}
          onClick={() => act(() => downloadAndroidApp(android), ANDROID_SAVED)}
        >
          Download Android app {android?.version}
        </Button>
      </Buttons>
      <Help>Install over the existing app to keep its pairing, selected SIM and send history.</Help>
      {windows && (
        <>
          <Buttons>
            <Button
              variant="quiet"
              disabled={isBusy}
              onClick={() => act(() => downloadWindowsApp(windows), WINDOWS_SAVED)}
            >
              Download Windows app {windows.version}
            </Button>
          </Buttons>
          <Help>
            Windows 10/11 x64 · {Math.ceil(windows.size_bytes / MB)} MB · Requires Microsoft Edge WebView2
            Runtime. Phone SMS stays on the paired Android gateway.
          </Help>
        </>
      )}
    </div>
  )
}
