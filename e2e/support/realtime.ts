import type { Device } from './device'

/** Stands in for the application's realtime socket: the device is online, and hears when it is signed out. */
export async function joinRealtime({ page }: Device): Promise<void> {
  await page.evaluate(
    () =>
      new Promise<void>(resolve => {
        const address = `${location.origin.replace('http', 'ws')}/api/v1/sync/ws`
        const socket = new WebSocket(`${address}?token=${localStorage.getItem('tavro_app_token')}`)
        const heartbeat = { type: 'heartbeat', client_device_id: localStorage.getItem('tavro_pos_device_id') }
        socket.onopen = () => socket.send(JSON.stringify(heartbeat))
        socket.onmessage = ({ data }) => {
          const { type } = JSON.parse(data)
          if (type === 'heartbeat_ack') resolve()
          if (type === 'session_revoked') window.dispatchEvent(new CustomEvent('tavro-session-revoked'))
        }
      }),
  )
}
