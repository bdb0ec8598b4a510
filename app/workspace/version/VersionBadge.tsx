/*
 * Draws the running version as a button, with a dot while an update is pending, and the dialog as
 * long as the parent says it is open. Both only report clicks and closing through the callbacks.
 */
import { lazy, Suspense } from 'react'
import { useStore } from 'zustand'
import { updateState } from '../../agent/update/updateState'
import { APP_VERSION } from '../../foundation/version'
import { formatVersionLabel } from './formatVersionLabel'

/**
 * Loaded when the dialog is first drawn. `lazy` expects a default export, so the named one is
 * wrapped; until it arrives nothing is shown in its place.
 */
const VersionDialog = lazy(async () => ({ default: (await import('./VersionDialog')).VersionDialog }))

interface VersionBadgeProps {
  /** The dialog is opened from here and from "About". */
  isOpen: boolean
  onOpen: () => void
  onClose: () => void
}

export function VersionBadge({ isOpen, onOpen, onClose }: VersionBadgeProps) {
  const { pendingUpdate } = useStore(updateState)
  return (
    <>
      <button type="button" className="version-badge" title="App Version Information" onClick={onOpen}>
        {formatVersionLabel(APP_VERSION)}
        {pendingUpdate && (
          <span className="text-accent-ink" title="Update Available">
            ●
          </span>
        )}
      </button>
      {isOpen && (
        <Suspense>
          <VersionDialog onClose={onClose} />
        </Suspense>
      )}
    </>
  )
}
