/*
 * Tries out photos and barcode scanning, paper output, and dragging with undo, each in a card of
 * its own. The paper card turns one text into HTML and from there into a PDF, a shared file or a
 * print. The designer card keeps the current place in state and the earlier places in a history
 * object beside it.
 */
import { useRef, useState } from 'react'
import { escapeHtml } from '../../../common/text/escapeHtml'
import { createPdf } from '../../documents/createPdf'
import { saveFile, shareFile } from '../../documents/files'
import { htmlToCanvas } from '../../documents/htmlToCanvas'
import { printHtml } from '../../documents/printHtml'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { showToast } from '../../foundation/events'
import { PAPER_PHOTO } from '../../foundation/pictures/shrinkPicture'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { createHistory } from '../../ui/designers/createHistory'
import { useDrag } from '../../ui/designers/useDrag'
import { TextField } from '../../ui/form/TextField'
import { PhotoList } from '../../ui/pictures/PhotoList'
import { ScanDialog } from '../../ui/pictures/ScanDialog'
import { preloadBarcodeScannerLibrary } from '../../ui/pictures/scanner/decoder'

export function PictureSamples() {
  const [photos, setPhotos] = useState<string[]>([])
  // Typing and scanning write to the same value, so a detected code replaces what was typed.
  const [code, setCode] = useState('')
  // Holds both whether the scanner is open and in which shape; null unmounts it. Detecting a code
  // does not change this value, so closing is left to the dialog's own call.
  const [layout, setLayout] = useState<'fullscreen' | 'float' | null>(null)
  return (
    <Card title="Pictures and camera">
      <div className="grid gap-3">
        <PhotoList
          label="Photos (up to 5)"
          kind="product"
          value={photos}
          onChange={setPhotos}
          most={5}
          shrink={PAPER_PHOTO}
          camera={{}}
        />
        <TextField label="Barcode" value={code} onChange={setCode} />
        <div className="flex flex-wrap gap-2" onPointerEnter={preloadBarcodeScannerLibrary}>
          <Button variant="quiet" onClick={() => setLayout('fullscreen')}>
            Scan
          </Button>
          <Button variant="quiet" onClick={() => setLayout('float')}>
            Scan in a floating box
          </Button>
        </div>
      </div>
      {layout && <ScanDialog layout={layout} onDetected={setCode} onClose={() => setLayout(null)} />}
    </Card>
  )
}

export function PaperSamples() {
  const [text, setText] = useState('Ceylon tea · තේ · தேநீர் → Rs 1,250.00')
  // Without the escaping, a text such as "a < b" would be read as markup on the paper instead of
  // being shown as typed.
  const html = `<p style="font:20px sans-serif">${escapeHtml(text)}</p>`
  // Puts the text in twice, once as PDF text and once as a picture of the rendered HTML, so the
  // two can be compared. The canvas of 640 by 120 and its place of 160 by 30 have the same ratio,
  // 16 to 3; changing only one of them would stretch the picture.
  async function makePdf() {
    const pdf = await createPdf()
    pdf.text(['As text:', text], 20, 20, { maxWidth: 170 })
    pdf.addImage(await htmlToCanvas(html, { width: 640, height: 120 }), 'PNG', 20, 60, 160, 30)
    return pdf.output('blob')
  }
  // Each entry must return a promise, because the buttons attach their catch to the result. A
  // failure at any step then ends in an error toast.
  const actions = {
    'Save PDF': async () => saveFile(await makePdf(), 'sample.pdf'),
    'Share PDF': async () => shareFile(await makePdf(), 'sample.pdf'),
    Print: () => printHtml(html),
  }
  return (
    <Card title="Paper and files">
      <TextField label="Text on the paper" value={text} onChange={setText} />
      <div className="mt-3 flex flex-wrap gap-2">
        {Object.entries(actions).map(([name, run]) => (
          <Button
            key={name}
            variant="quiet"
            onClick={() => run().catch(error => showToast(errorMessage(error), { type: 'error' }))}
          >
            {name}
          </Button>
        ))}
      </div>
    </Card>
  )
}

export function DesignerSample() {
  // The initialiser function makes one history for the life of the component. Changes inside it
  // cause no render; the buttons read it afresh because a new place is set along with each step.
  const [history] = useState(() => createHistory<{ left: number; top: number }>(60))
  const [place, setPlace] = useState({ left: 16, top: 16 })
  // A ref, because the start of a drag must outlast the renders that the drag itself causes.
  const start = useRef(place)
  const drag = useDrag({
    onStart: () => {
      start.current = { ...place }
    },
    // The distances are added to the start of the drag, not to the last place, so they do not pile
    // up from one move to the next.
    onMove({ dx, dy }) {
      history.remember(place, start.current)
      // The area is 128 px high and the box 40 px at the usual root size, which leaves 88 as the
      // lowest top. From a top of 16, a move of 100 gives 116 and is held at 88; a move of -50
      // gives -34 and is held at 0.
      setPlace({
        left: Math.max(0, start.current.left + dx),
        top: Math.min(88, Math.max(0, start.current.top + dy)),
      })
    },
  })
  return (
    <Card title="Dragging and undoing">
      <div className="relative h-32 overflow-hidden rounded-control bg-raised">
        <div
          {...drag}
          style={{ ...drag.style, ...place }}
          className="absolute grid h-10 w-24 cursor-move place-items-center rounded-small bg-accent text-on-accent select-none"
        >
          Drag me
        </div>
      </div>
      <div className="mt-3 flex gap-2">
        <Button variant="quiet" disabled={!history.canUndo()} onClick={() => setPlace(history.undo(place))}>
          Undo
        </Button>
        <Button variant="quiet" disabled={!history.canRedo()} onClick={() => setPlace(history.redo(place))}>
          Redo
        </Button>
      </div>
    </Card>
  )
}
