/*
 * Shows one scanner in one of two views. ScanDialog runs useScanner, which reads the frames and
 * reports the codes, and passes its camera, error and switches on to a full dialog or to a small
 * box that can be dragged and pinched. A view gives the camera its video element through
 * CameraPicture. Closing is up to the owner: onClose has to take the component away, and that ends
 * both the reading and the camera.
 */
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '../controls/Button'
import { Icon } from '../controls/Icon'
import { IconButton } from '../controls/IconButton'
import { close, flash, refresh } from '../controls/icons'
import { useDrag } from '../designers/useDrag'
import { Dialog } from '../layers/Dialog'
import { CameraPicture } from './CameraPicture'
import { heightOf, insideWindow, pinched, scanFloatBox } from './scanner/floatBox'
import { type Scanner, useScanner } from './scanner/useScanner'

interface ScanDialogProps {
  /** Called for every code, until the scanner is closed. */
  onDetected: (code: string) => void
  onClose: () => void
  /** `float`: a small box that is moved by hand, beside which the screen goes on working. */
  layout?: 'fullscreen' | 'float'
  /** The picture stands still and nothing is read. */
  paused?: boolean
}

/** Reads bar codes and QR codes with the camera, also without a network. */
export function ScanDialog({ onDetected, onClose, layout = 'fullscreen', paused = false }: ScanDialogProps) {
  // Stands above the views, so a change of layout replaces the view while the chosen camera and
  // the loaded decoder stay.
  const scanner = useScanner(onDetected, paused)
  const View = layout === 'float' ? FloatingScanner : WholeScanner
  return <View {...scanner} onClose={onClose} />
}

type ViewProps = Scanner & { onClose: () => void }

/**
 * An error takes the place of the picture and hides both switches, which leaves only Close. Each
 * switch is null when the device does not offer it.
 */
function WholeScanner({ camera, isStarting, error, torch, switchCamera, onClose }: ViewProps) {
  const footer = (
    <>
      {switchCamera && !error && (
        <Button variant="quiet" onClick={switchCamera}>
          <Icon of={refresh} />
          Switch Camera
        </Button>
      )}
      {torch && !error && (
        <Button variant={torch.isOn ? 'accent-soft' : 'quiet'} onClick={torch.toggle}>
          <Icon of={flash} />
          {torch.isOn ? 'Flash On' : 'Flash Off'}
        </Button>
      )}
      <Button variant="quiet" onClick={onClose}>
        Close
      </Button>
    </>
  )
  return (
    <Dialog title="Scan Barcode" onClose={onClose} footer={footer}>
      {error ? (
        <p role="alert" className="text-bad">
          {error}
        </p>
      ) : (
        <CameraPicture camera={camera} isStarting={isStarting} className="aspect-4/3 rounded-card" />
      )}
    </Dialog>
  )
}

function FloatingScanner({ camera, isStarting, error, torch, switchCamera, onClose }: ViewProps) {
  // The stored box may date from a larger window, so it is fitted before it is first drawn. As a
  // function, this reads the setting only when the box appears.
  const [box, setBox] = useState(() => insideWindow(scanFloatBox.read()))
  // The box as it was when the gesture began. Distances and scale are applied to this one, not to
  // the box as last moved, or they would add up with every step.
  const start = useRef(box)
  const drag = useDrag({
    onStart: () => {
      start.current = box
    },
    onMove({ dx, dy, scale, isPinch }) {
      const { x, y, w } = start.current
      // A pinch ignores dx and dy. From a width of 168, a scale of 1.5 gives 252, and x falls by
      // 42 and y by 23.5 so that the middle stays; insideWindow then pushes the result back from
      // the edges.
      const moved = insideWindow(isPinch ? pinched(start.current, scale) : { x: x + dx, y: y + dy, w })
      setBox(moved)
      scanFloatBox.write(moved)
    },
  })
  // A phone that is turned would leave the box, and its only way out, beyond the edge.
  useEffect(() => {
    // React passes the current box to insideWindow, so a listener that is added once never works
    // on an old one. The result is not stored: the saved place changes only by hand.
    const fit = () => setBox(insideWindow)
    addEventListener('resize', fit)
    return () => removeEventListener('resize', fit)
  }, [])

  const tool = { variant: 'quiet', size: 'sm', iconSize: 16 } as const
  // Drawn straight into the body, so that no ancestor on the opening screen can clip it. Left, top
  // and width follow the spread of drag.style and therefore win over it.
  return createPortal(
    <div
      {...drag}
      role="dialog"
      aria-label="Barcode camera"
      className="fixed z-100 cursor-move overflow-hidden rounded-card bg-surface text-ink shadow-lg ring-2 ring-accent select-none"
      style={{ ...drag.style, left: box.x, top: box.y, width: box.w }}
      // The field that is being filled keeps the focus.
      onMouseDown={event => event.preventDefault()}
    >
      {error ? (
        <p role="alert" className="p-3 pr-10 text-xs text-bad">
          {error}
        </p>
      ) : (
        <>
          <CameraPicture camera={camera} isStarting={isStarting} style={{ height: heightOf(box.w) }} />
          <div className="absolute bottom-1 left-1 flex gap-1">
            {switchCamera && (
              <IconButton {...tool} name="Switch camera" icon={refresh} onClick={switchCamera} />
            )}
            {torch && (
              <IconButton
                {...tool}
                variant={torch.isOn ? 'primary' : 'quiet'}
                name={torch.isOn ? 'Flash on' : 'Flash off'}
                icon={flash}
                onClick={torch.toggle}
              />
            )}
          </div>
        </>
      )}
      <IconButton
        {...tool}
        className="absolute top-1 right-1"
        name="Turn camera off"
        icon={close}
        onClick={onClose}
      />
    </div>,
    document.body,
  )
}
