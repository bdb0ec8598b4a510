/*
 * Sets the running app version beside the newest known one, offers a pending update and shows the
 * backend's version below. It keeps no state of its own: the facts, the progress and the action
 * come from `useUpdate`. A pending update brings up the offer; otherwise one sentence tells apart
 * that the app is the latest and that no latest version is known, so an unanswered question
 * doesn't read as good news.
 */
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { isNativeWebUiUpdateSupported } from '../../agent/update/nativeWebUi'
import { UpdateDownloadProgress, useUpdate } from '../../agent/update/useUpdate'
import { APP_VERSION } from '../../foundation/version'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import { Facts } from '../../ui/lists/Facts'
import { BackendVersionSection } from './BackendVersionSection'
import { formatVersionLabel } from './formatVersionLabel'

export function VersionDialog({ onClose }: { onClose: () => void }) {
  // The rest of the result is used only inside the offer: whether the download is done picks its
  // heading, applying keeps the button busy, and the percentage and fault feed the two lines below
  // it.
  const { latestVersion, buildTime, pendingUpdate, ...offer } = useUpdate()
  // Without a latest version this is a dash. The row for it is then left out, and the `!!` in
  // front of each optional row turns null or an empty string into false.
  const latest = formatVersionLabel(latestVersion)
  return (
    <Dialog title="App Version Information" focusesClose onClose={onClose}>
      <section className="grid gap-2">
        <h3 className="font-semibold">Frontend app</h3>
        <Facts
          facts={[
            ['Current Version:', formatVersionLabel(APP_VERSION)],
            !!latestVersion && [
              'Latest Version:',
              <>
                {latest} {pendingUpdate && <span className="ui-chip">New</span>}
              </>,
            ],
            !!buildTime && ['Latest build time:', formatApiDateTime(buildTime)],
          ]}
        />
        {pendingUpdate ? (
          <div className="grid justify-items-start gap-3 rounded-card bg-accent-light p-4">
            <p>
              <b className="block font-semibold">
                {offer.isDownloaded ? 'Update ready' : 'Update available'}
              </b>
              {isNativeWebUiUpdateSupported()
                ? `Update Now installs version ${latest} and keeps offline data.`
                : `Update Now installs version ${latest} and reloads the app. Your saved records and preferences are kept.`}
            </p>
            <Button busy={offer.isApplying} onClick={() => offer.update()}>
              {offer.buttonText}
            </Button>
            <UpdateDownloadProgress percent={offer.percent} />
            <Message isFault>{offer.fault}</Message>
          </div>
        ) : (
          <p>
            {latestVersion
              ? 'You are using the latest app version'
              : 'Latest app version has not been verified'}
          </p>
        )}
      </section>
      <BackendVersionSection />
    </Dialog>
  )
}
