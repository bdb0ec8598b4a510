/** The light channel beside the change stream: the device reports itself, and hears who comes and goes. */
export const webSocketService = {
  getStatus: (): { connected: boolean; connecting: boolean } => ({ connected: false, connecting: false }),
  /** Calls the listener whenever the connection opens or closes, until the returned function is called. */
  onStatusChange:
    (_listener: () => void): (() => void) =>
    () => {},
  /** Connects at once instead of at the next try. */
  ensureConnected: (): void => {},
  /** False when there is no connection: nothing is kept for later. */
  send: (_message: { type: string; [field: string]: unknown }): boolean => false,
  /** Reports the device at once, for example after a change of branch. */
  sendHeartbeat: async (): Promise<void> => {},
  getOwnSessionId: (): string => '',
  getCustomerDisplayConnected: (): boolean => false,
}
