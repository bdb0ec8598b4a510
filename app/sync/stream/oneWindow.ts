/** Two windows of one device receive the same rows: an older one must not end up on top of a newer one. */
export async function inOneWindow<T>(name: string, work: () => Promise<T>): Promise<T> {
  // Browsers offer locks only to https:// and localhost.
  return navigator.locks ? navigator.locks.request(name, work) : work()
}
