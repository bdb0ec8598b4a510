/*
 * Offers an unpaired display its ways to a till: searching, waiting to be found and scanning a
 * code. Each way ends in `onToken`, and storing the token is left to the parent. Search and wait
 * receive a finished token from the server, while a scanned text is a link that `tokenOfLink` has
 * to turn into one first.
 */
import { lazy, Suspense, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { scan, screen, search } from '../../ui/controls/icons'
import { CustomerDisplayDiscoveryDialog } from './CustomerDisplayDiscoveryDialog'
import { tokenOfLink } from './token'
import { WaitToBeFoundButton } from './WaitToBeFoundButton'

/**
 * `lazy` wants a default export, and the module has a named one. The scanner's code is fetched
 * when its dialog first opens.
 */
const DisplayQrScannerModal = lazy(async () => ({
  default: (await import('./DisplayQrScannerModal')).DisplayQrScannerModal,
}))

/** Waiting to be found is always offered. */
export interface PairingWays {
  canSearch?: boolean
  canScan?: boolean
  startsSearching?: boolean
}

export function PairingScreen(props: PairingWays & { onToken: (token: string) => void }) {
  const { canSearch, canScan, startsSearching, onToken } = props
  // `startsSearching` counts on the first render only; a later change of the prop opens nothing.
  const [dialog, setDialog] = useState<'search' | 'scan' | null>(startsSearching ? 'search' : null)
  const close = () => setDialog(null)

  function readLink(text: string) {
    // A code without a token in it is ignored, and the scanner stays open for another try.
    const token = tokenOfLink(text)
    if (token) onToken(token)
  }

  return (
    <div className="m-auto grid w-full max-w-110 justify-items-center gap-3 p-4 text-center">
      <Icon of={screen} size={56} className="text-accent" />
      <h2 className="mb-3 font-semibold text-xl">Connect to a POS on the same WiFi</h2>
      {canSearch && (
        <Button variant="primary" size="xl" block onClick={() => setDialog('search')}>
          <Icon of={search} />
          Find POS to connect
        </Button>
      )}
      <WaitToBeFoundButton onTokenReceived={onToken} />
      {canScan && (
        <Button variant="quiet" size="xl" block onClick={() => setDialog('scan')}>
          <Icon of={scan} />
          Scan QR (fallback)
        </Button>
      )}
      <p className="mt-3 text-muted">
        On the POS device: Settings → Customer Display → Make discoverable, or Find display
      </p>
      {dialog === 'search' && (
        <CustomerDisplayDiscoveryDialog mode="find_pos" onConnect={onToken} onClose={close} />
      )}
      <Suspense>
        {dialog === 'scan' && <DisplayQrScannerModal onScanSuccess={readLink} onClose={close} />}
      </Suspense>
    </div>
  )
}
