/*
 * Lists the logins known per device, with their state, the time they were last seen or logged out,
 * and a button to revoke or unblock. It holds no state: the parent supplies the rows, decides who
 * may change them and carries out the change. Without a connection the rows stay visible but their
 * buttons are disabled.
 */
import { Button } from '../../ui/controls/Button'
import { State } from '../../ui/controls/State'
import { RenderWindow } from '../../ui/lists/RenderWindow'
import { formatPresenceTime, PersonRow, rowsAtOnce, Section } from './parts'
import type { PresenceDevice } from './sessions'

interface DeviceListProps {
  devices: PresenceDevice[]
  /** Otherwise they are shown as they were last known, and cannot be changed. */
  isConnected: boolean
  ownDeviceId: string
  /** Whether the signed-in person may revoke or unblock it. */
  mayChange: (device: PresenceDevice) => boolean
  /** The one that is being revoked or unblocked. */
  busyDevice: PresenceDevice | null
  /**
   * Serves both directions: the device is handed over as it stands, and its `revoked` tells
   * whether the button read Unblock or Revoke.
   */
  onChange: (device: PresenceDevice) => void
}

/**
 * A row is a person on a device, so the key and the busy mark both compare `user_id` and
 * `client_device_id`: users 7 and 8 on one till are two rows, and only the one being changed shows
 * as busy. Offline, a row without a logout time gets no state badge, since nobody can tell whether
 * it is still online.
 */
export function DeviceList({ devices, isConnected, ownDeviceId, mayChange, ...on }: DeviceListProps) {
  const { busyDevice, onChange } = on
  return (
    <Section title="Signed-in devices" about="Revoke or unblock a device" count={devices.length}>
      {devices.length === 0 && (
        <p className="px-4 pt-2 pb-5 text-muted">
          {isConnected ? 'No devices recorded yet.' : 'The devices show as soon as there is a connection.'}
        </p>
      )}
      <RenderWindow
        items={devices}
        {...rowsAtOnce(50)}
        resetKey="devices"
        getKey={({ user_id, client_device_id }) => `${user_id} ${client_device_id}`}
        renderItem={device => (
          <PersonRow
            session={device}
            badges={
              <>
                {device.client_device_id === ownDeviceId && <State tone="info">This device</State>}
                {(isConnected || device.disconnected_at) && <DeviceState device={device} />}
              </>
            }
            time={
              device.disconnected_at
                ? `Logged out ${formatPresenceTime(device.disconnected_at)}`
                : `Last seen ${formatPresenceTime(device.last_seen_at)}`
            }
            action={
              mayChange(device) && (
                <Button
                  variant="quiet"
                  disabled={!isConnected}
                  busy={
                    busyDevice?.user_id === device.user_id &&
                    busyDevice.client_device_id === device.client_device_id
                  }
                  onClick={() => onChange(device)}
                >
                  {device.revoked ? 'Unblock' : 'Revoke'}
                </Button>
              )
            }
          />
        )}
      />
    </Section>
  )
}

/**
 * The logout time is looked at first: a revoked device without one still reads "user online", and
 * "Revoked" appears only once `disconnected_at` is set.
 */
function DeviceState({ device }: { device: PresenceDevice }) {
  if (!device.disconnected_at) return <State tone="good">user online</State>
  return device.revoked ? <State tone="bad">Revoked</State> : <State>offline</State>
}
