import { useEffect, useState } from 'react'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { installUpdate } from '../../agent/installUpdate'
import { getUpdateDownloadProgress } from '../../agent/progress'
import { lsColon } from '../../foundation/slot'
import { Button } from '../../ui/controls/Button'
import { Dialog } from '../../ui/layers/Dialog'
import { BackendVersionSection } from './BackendVersionSection'
import { Facts } from './Facts'
import { formatVersionLabel, hasUpdate, type VersionInfo } from './useVersion'

export function VersionDialog({ version, onClose }: { version: VersionInfo; onClose: () => void }) {
  const { current, latest, buildTime } = version
  const isOutdated = hasUpdate(version)
  return (
    <Dialog title="📱 App Version Information" focusesClose onClose={onClose}>
      <section className="grid gap-2">
        <h3 className="font-semibold">Frontend app</h3>
        <Facts
          facts={[
            ['Current Version:', formatVersionLabel(current)],
            latest && [
              'Latest Version:',
              <>
                {formatVersionLabel(latest)} {isOutdated && <span className="ui-chip">New</span>}
              </>,
            ],
            buildTime && ['Latest build time:', formatApiDateTime(buildTime)],
          ]}
        />
        {isOutdated ? (
          <Update version={version} />
        ) : (
          <p>
            {latest ? '✅ You are using the latest app version' : 'Latest app version has not been verified'}
          </p>
        )}
      </section>
      <BackendVersionSection />
    </Dialog>
  )
}

function Update({ version: { latest, isDownloaded } }: { version: VersionInfo }) {
  const [state, setState] = useState<'idle' | 'running' | { fault: string }>('idle')
  const percent = useDownloadPercent(latest)
  const isRunning = state === 'running'

  async function update() {
    setState('running')
    try {
      await installUpdate()
    } catch (error) {
      const fault = error instanceof Error ? error.message : ''
      setState({ fault: fault || 'Could not update the app. Try again.' })
    }
  }

  return (
    <div className="grid justify-items-start gap-3 rounded-card bg-accent-light p-4">
      <p>
        <b className="block font-semibold">🔄 {isDownloaded ? 'Update ready' : 'Update available'}</b>
        Update Now installs version {formatVersionLabel(latest)} and reloads the app. Your saved records and
        preferences are kept.
      </p>
      <Button busy={isRunning} onClick={update}>
        {isRunning ? `Updating…${percent === null ? '' : ` ${percent}%`}` : 'Update Now'}
      </Button>
      {isRunning && percent !== null && (
        <progress value={percent} max={100} aria-label="Download of the update" />
      )}
      {typeof state === 'object' && (
        <p role="alert" className="text-bad">
          {state.fault}
        </p>
      )}
    </div>
  )
}

function useDownloadPercent(version: string | null): number | null {
  const read = () => (version && getUpdateDownloadProgress(version)?.percent) ?? null
  const [percent, setPercent] = useState(read)
  useEffect(() => {
    const follow = () => setPercent((version && getUpdateDownloadProgress(version)?.percent) ?? null)
    const name = lsColon('precache-progress')
    addEventListener(name, follow)
    return () => removeEventListener(name, follow)
  }, [version])
  return typeof percent === 'number' ? percent : null
}
