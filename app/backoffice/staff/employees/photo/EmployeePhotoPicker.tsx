/*
 * Lets the user choose or take an employee's picture and hands it on once it is cropped. A chosen
 * file and a camera shot both pass through crop, which checks the size and opens the crop step by
 * setting the file. The crop step calls onChange with the finished picture as text; this component
 * keeps no copy and shows whatever value its parent passes back.
 */
import { useState } from 'react'
import { pickFiles } from '../../../../foundation/pickFiles'
import { pictureAddress } from '../../../../foundation/pictures/pictureAddress'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { camera, image, plus } from '../../../../ui/controls/icons'
import { Message } from '../../../../ui/form/Message'
import { CameraDialog } from '../../../../ui/pictures/CameraDialog'
import { Picture } from '../../../../ui/pictures/Picture'
import { PhotoCropStep } from './PhotoCropStep'

/**
 * Checked on the file as chosen, before it is opened; the crop step makes the stored picture much
 * smaller.
 */
const MOST_BYTES = 30 * 1024 * 1024
/**
 * The ratio is width by height, and longestSide is in pixels of the stored picture. Both are
 * spread into the camera and the crop step, so the two frame alike.
 */
const PORTRAIT = { ratio: 1, longestSide: 1000 }
/** Of the form of an identity card, whose small print must stay readable. */
const DOCUMENT = { ratio: 1.586, longestSide: 1800 }

interface EmployeePhotoPickerProps {
  label: string
  /**
   * Gives a round preview of a square picture; without it the picture has the form of a document.
   */
  isPortrait?: boolean
  value: string | null
  onChange: (photo: string) => void
}

/** A photo from the files or the camera, framed by hand. It is saved with the employee, and the push uploads it. */
export function EmployeePhotoPicker({ label, isPortrait, value, onChange }: EmployeePhotoPickerProps) {
  const [file, setFile] = useState<File | null>(null)
  const [isTaking, setTaking] = useState(false)
  const [fault, setFault] = useState('')
  const shape = isPortrait ? PORTRAIT : DOCUMENT
  // For use inside a sentence: "Employee photo" becomes "employee photo", as in "Take employee
  // photo".
  const name = label.replace('Employee', 'employee')
  const caption = value ? 'Change' : isPortrait ? 'Choose' : 'Choose photo'

  // Closing the file picker without a choice gives undefined, which leaves everything as it was. A
  // file that is too large shows the fault and clears the file, so no crop step opens; the camera
  // closes either way.
  function crop(chosen: File | undefined) {
    if (!chosen) return
    const isTooLarge = chosen.size > MOST_BYTES
    setFault(isTooLarge ? 'Choose an image smaller than 30 MB.' : '')
    setFile(isTooLarge ? null : chosen)
    setTaking(false)
  }

  // Shared by the button, the picture and the empty placeholder, so the click area and the preview
  // keep one outline.
  const frame = isPortrait ? 'size-28 rounded-full' : 'aspect-[1.586] w-full rounded-control'
  return (
    <div
      className={classes(
        'grid grid-cols-1 content-start justify-items-center gap-2',
        isPortrait && 'mx-auto w-36',
      )}
    >
      <div className="relative grid w-full justify-items-center gap-1.5 text-sm">
        <button
          type="button"
          aria-label={`Choose ${name}`}
          // Reaches over the caption.
          className={classes('cursor-pointer after:absolute after:inset-0', frame)}
          onClick={async () => crop((await pickFiles({ accept: 'image/*' }))[0])}
        >
          {value ? (
            <Picture
              address={pictureAddress('employee', value)}
              icon={image}
              isWhole={!isPortrait}
              className={frame}
            />
          ) : (
            <span
              className={classes(
                'grid place-content-center justify-items-center gap-1 border border-dashed border-line bg-raised',
                frame,
              )}
            >
              <Icon of={plus} className="text-muted" />
              <b className="font-semibold">{isPortrait ? 'Photo' : label}</b>
            </span>
          )}
        </button>
        <span className="text-muted">{caption}</span>
      </div>
      <Button variant="quiet" size="sm" aria-label={`Take photo: ${name}`} onClick={() => setTaking(true)}>
        <Icon of={camera} size={16} />
        Take photo
      </Button>
      <Message isFault>{fault}</Message>
      {isTaking && (
        <CameraDialog title={`Take ${name}`} {...shape} onCaptured={crop} onClose={() => setTaking(false)} />
      )}
      {file && (
        <PhotoCropStep file={file} name={name} {...shape} onUse={onChange} onClose={() => setFile(null)} />
      )}
    </div>
  )
}
