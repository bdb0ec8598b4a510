import { lazy, Suspense } from 'react'
import { formatVersionLabel, hasUpdate, useVersion } from './useVersion'

const VersionDialog = lazy(async () => ({ default: (await import('./VersionDialog')).VersionDialog }))

interface VersionBadgeProps {
  /** The dialog is opened from here and from "About". */
  isOpen: boolean
  onOpen: () => void
  onClose: () => void
}

export function VersionBadge({ isOpen, onOpen, onClose }: VersionBadgeProps) {
  const version = useVersion()
  return (
    <>
      <button type="button" className="version-badge" title="App Version Information" onClick={onOpen}>
        {formatVersionLabel(version.current)}
        {hasUpdate(version) && (
          <span className="text-accent-ink" title="Update Available">
            ●
          </span>
        )}
      </button>
      {isOpen && (
        <Suspense>
          <VersionDialog version={version} onClose={onClose} />
        </Suspense>
      )}
    </>
  )
}
