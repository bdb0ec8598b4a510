/*
 * Keeps the newest version on the server and the state of its download beside the running version.
 * One check runs at the start, every minute and on the waiting event, and merges what it learns
 * into the state, so a failed answer leaves the last known version standing.
 */
import { useEffect, useState } from 'react'
import { isUpdateDownloaded } from '../../agent/installUpdate'
import { callServer } from '../../foundation/api'
import { lsColon } from '../../foundation/slot'
import { APP_VERSION } from '../../foundation/version'

const EVERY_MS = 60_000

export interface VersionInfo {
  current: string
  latest: string | null
  buildTime: string | null
  isDownloaded: boolean
}

interface VersionManifest {
  version?: string
  buildTime?: string
}

/** The running version and the newest one that the server has. */
export function useVersion(): VersionInfo {
  const [info, setInfo] = useState<VersionInfo>({
    current: APP_VERSION,
    latest: null,
    buildTime: null,
    isDownloaded: false,
  })

  useEffect(() => {
    let isShown = true
    async function check() {
      // A hidden tab asks nothing; it catches up at the next tick or event after it is shown.
      if (document.hidden) return
      const answer = await callServer<VersionManifest>(
        `${import.meta.env.BASE_URL}version.json?t=${Date.now()}`,
        {
          token: null,
          headers: { 'Cache-Control': 'no-cache, no-store, must-revalidate', Pragma: 'no-cache' },
        },
      )
      const isDownloaded = await isUpdateDownloaded()
      // Tested after both waits, so a check that outlives the component changes nothing.
      if (!isShown) return
      // A failed answer becomes an empty object. Version and build time are replaced together, so
      // the time of an older version never stays beside a newer one; the download state is updated
      // either way.
      const { version, buildTime } = (answer.ok && answer.data) || {}
      setInfo(known => ({
        ...known,
        ...(version && { latest: version, buildTime: buildTime ?? null }),
        isDownloaded,
      }))
    }
    const checkQuietly = () => void check().catch(error => console.warn('[VersionBadge]', error))
    checkQuietly()
    const timer = setInterval(checkQuietly, EVERY_MS)
    const waiting = lsColon('sw-waiting')
    addEventListener(waiting, checkQuietly)
    return () => {
      isShown = false
      clearInterval(timer)
      removeEventListener(waiting, checkQuietly)
    }
  }, [])

  return info
}

/**
 * Tests for a difference, not for order: a server that went from 1.2 back to 1.1 counts too. Null
 * means not known yet and gives false.
 */
export const hasUpdate = ({ current, latest }: VersionInfo) => latest !== null && latest !== current

/** A "v" before a number says nothing. */
export const formatVersionLabel = (version: string | null | undefined): string =>
  version?.trim().replace(/^v(?=\d+\.\d|\d{10,}$)/i, '') || '—'
