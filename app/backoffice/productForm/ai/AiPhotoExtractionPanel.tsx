/*
 * Collects photos from the camera and from files, lets the user choose the AI provider, and hands
 * both to the caller for reading. The photo list is the panel's own state, and its order matters:
 * AiPhotoAction sends them all, but puts just the first into the product. Provider settings are
 * shared with the branch, yet a choice made here holds at once for this panel. Keys are entered in
 * a second dialog that lies over this one.
 */
import { useEffect, useState } from 'react'
import {
  keyField,
  missingKey,
  PROVIDER_NAMES,
  PROVIDERS,
  type Provider,
} from '../../../../common/ai/aiSettings'
import { MOST_PICTURE_BYTES, PICTURE_TOO_LARGE } from '../../../../common/pictures/pictureType'
import { fetchAiSettingsFromServer, setAiSettings, useAiSettings } from '../../../data/ai/aiSettings'
import { isLowEndDevice } from '../../../foundation/performance'
import { pickFiles } from '../../../foundation/pickFiles'
import { Button } from '../../../ui/controls/Button'
import { Choice } from '../../../ui/controls/Choice'
import { Icon } from '../../../ui/controls/Icon'
import { image, key } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { Dialog } from '../../../ui/layers/Dialog'
import { Thumbnails } from '../../../ui/pictures/Thumbnails'
import { AiSettingsTabPanel } from '../AiSettingsTabPanel'
import { readPhoto } from '../photos/newPhotos'
import { usePreviews } from '../photos/usePreviews'
import { BackgroundRemoval } from './BackgroundRemoval'
import { bringIntoSight } from './bringIntoSight'
import { PackageCamera } from './PackageCamera'
import { LONG_NAMES } from './providerNames'

const BOTS = PROVIDERS.map(value => ({ value, label: PROVIDER_NAMES[value] }))

interface AiPhotoExtractionPanelProps {
  /**
   * Only the starting list: what is added or removed later stays in the panel until onExtract.
   */
  initialPhotos: readonly File[]
  /** The reading is the caller's: it runs on when the panel has gone. */
  onExtract: (photos: readonly File[], provider: Provider) => void
  onClose: () => void
}

/** Gathers the photos of one package, from which an AI reads the fields of the form. */
export function AiPhotoExtractionPanel({ initialPhotos, onExtract, onClose }: AiPhotoExtractionPanelProps) {
  const settings = useAiSettings()
  const [chosen, setChosen] = useState<Provider | null>(null)
  const [photos, setPhotos] = useState(initialPhotos)
  // The camera starts by itself, except on a low-end device, where the user has to switch it on.
  const [isCameraOn, setCameraOn] = useState(() => !isLowEndDevice())
  const [isSettingUp, setSettingUp] = useState(false)
  const [fault, setFault] = useState('')
  const previews = usePreviews(photos)
  // A choice made in this panel goes before the branch's setting, which may still be loading or
  // may fail to save.
  const provider = chosen ?? settings.botType
  const [first] = photos
  // Asks the server for the current settings once as the panel opens. void keeps the promise from
  // being returned to React, which would take it for a cleanup function.
  useEffect(() => void fetchAiSettingsFromServer(), [])

  // An old fault may be about the other provider's key, so it is cleared with the change.
  function choose(botType: Provider) {
    setChosen(botType)
    setFault('')
    // It holds for this panel whether or not the branch learns of it.
    setAiSettings({ botType }).catch(() => {})
  }

  async function addFiles() {
    const files = await pickFiles({ accept: 'image/*', multiple: true })
    // Files that are too large are left out before any is read. Of three files with one too large,
    // the other two are still added and the size message is shown.
    const small = files.filter(file => file.size <= MOST_PICTURE_BYTES)
    // A file that readPhoto cannot use comes back as null and is dropped, without holding up the
    // rest.
    const added = (await Promise.all(small.map(readPhoto))).filter(photo => photo !== null)
    // Adds to the list as it is now, since a photo may have been captured while the files were
    // being read.
    setPhotos(before => [...before, ...added])
    // The size message goes before the one about file type, which appears only when files were
    // picked and not one could be used. Any other outcome clears the old fault.
    if (small.length < files.length) setFault(PICTURE_TOO_LARGE)
    else setFault(files.length > 0 && added.length === 0 ? 'Please select image files only' : '')
  }

  // Claude may go without a key of the branch, because the server has a default for it. For the
  // other providers a missing key stops here, before the panel closes and the reading starts.
  function extract() {
    // Said here, where the key can be entered.
    if (provider !== 'claude' && !settings[keyField(provider)]) setFault(missingKey(provider))
    else onExtract(photos, provider)
  }

  // Switches the camera off too, so that clearing leaves the panel at rest.
  function clear() {
    setPhotos([])
    setCameraOn(false)
  }

  // Lets go of the choice made in the panel, so that the bot just saved in the settings is the one
  // shown and used. The fault goes as well, since the missing key may now be there.
  function afterSettings() {
    setSettingUp(false)
    setChosen(null)
    setFault('')
  }

  // Extraction is offered once there is at least one photo, so onExtract does not get an empty
  // list from here.
  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        Close
      </Button>
      {first && <Button onClick={extract}>Extract Data from Photos</Button>}
    </>
  )
  // The fault is keyed by its text, so a different message is mounted anew and brought into sight
  // again. When a background has been removed, the finished picture takes the first place and the
  // one it was made from is dropped, which makes it the photo the product receives.
  return (
    <Dialog
      title="AI Photo Extraction"
      size="lg"
      keepOpen={photos.length > 0}
      footer={footer}
      onClose={onClose}
    >
      <p className="text-sm text-muted">
        Capture or upload multiple product photos to automatically extract information (optimized for minimal
        token usage)
      </p>
      {fault && (
        <div key={fault} ref={bringIntoSight}>
          <Message isFault>{fault}</Message>
        </div>
      )}
      <div className="grid grid-cols-1 items-start gap-x-5 gap-y-3 sm:grid-cols-2 sm:grid-rows-[auto_1fr]">
        <div className="sm:col-start-2">
          <Choice label="Select AI Bot:" options={BOTS} value={provider} onChange={choose} />
          <div className="mt-1 flex items-center justify-between gap-2 text-sm text-muted">
            <p>
              Using: <strong className="font-semibold text-ink">{LONG_NAMES[provider]}</strong>
            </p>
            <Button variant="ghost" size="sm" onClick={() => setSettingUp(true)}>
              <Icon of={key} />
              AI Bot Settings
            </Button>
          </div>
        </div>
        <div className="sm:col-start-1 sm:row-span-2 sm:row-start-1">
          <PackageCamera
            isOn={isCameraOn}
            onSwitch={setCameraOn}
            count={photos.length}
            onCaptured={photo => setPhotos(before => [...before, photo])}
          />
        </div>
        <div className="grid grid-cols-1 gap-2 sm:col-start-2">
          <Button variant="quiet" onClick={addFiles}>
            <Icon of={image} />
            Select from Files ({photos.length}/3)
          </Button>
          <Thumbnails
            addresses={previews}
            name="Preview"
            captions={photos.map((photo, index) => photo.name || `Photo ${index + 1}`)}
            removeName="Remove photo"
            onRemoveAt={index => setPhotos(photos.toSpliced(index, 1))}
          />
          {first && (
            <>
              <BackgroundRemoval
                photo={first}
                onReplace={(sent, finished) =>
                  setPhotos([finished, ...photos.filter(photo => photo !== sent)])
                }
              />
              <Button variant="ghost" onClick={clear}>
                Clear All Photos
              </Button>
            </>
          )}
        </div>
      </div>
      <Dialog open={isSettingUp} title="AI Bot Settings" keepOpen onClose={() => setSettingUp(false)}>
        <AiSettingsTabPanel onSaved={afterSettings} />
      </Dialog>
    </Dialog>
  )
}
