import { callServer, type ServerCall } from './api'

/** Whether the server is there: also one that refuses to answer, as long as it has not failed. */
export async function isServerAlive({
  timeoutInMs = 5_000,
  signal,
}: Pick<ServerCall, 'timeoutInMs' | 'signal'> = {}): Promise<boolean> {
  const { status } = await callServer('/api/v1/health', { token: null, timeoutInMs, signal })
  return status > 0 && status < 500
}
