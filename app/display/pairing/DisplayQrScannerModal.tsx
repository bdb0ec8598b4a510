/*
 * Shows the camera picture in a dialog and passes the text that `useScanner` reads straight to
 * `onScanSuccess`, without looking at it.
 */
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import { CameraPicture } from '../../ui/pictures/CameraPicture'
import { useScanner } from '../../ui/pictures/scanner/useScanner'

interface ScannerProps {
  onScanSuccess: (text: string) => void
  onClose: () => void
}

export function DisplayQrScannerModal({ onScanSuccess, onClose }: ScannerProps) {
  // `error` puts a message in place of the picture, and `camera.error` decides which one. A
  // successful scan does not close the dialog; that is left to the parent.
  const { camera, isStarting, error } = useScanner(onScanSuccess, false)
  const footer = (
    <Button variant="quiet" onClick={onClose}>
      Cancel
    </Button>
  )
  return (
    <Dialog title="Scan display QR from POS" size="sm" onClose={onClose} footer={footer}>
      {error ? (
        <Message isFault>
          {camera.error ? 'No camera found. Allow camera access and try again.' : 'Could not start camera.'}
        </Message>
      ) : (
        <CameraPicture camera={camera} isStarting={isStarting} className="aspect-square rounded-card" />
      )}
    </Dialog>
  )
}
