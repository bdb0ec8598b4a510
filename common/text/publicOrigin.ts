/** Such a name leads every device to itself. */
export const isLoopbackHost = (host: string) =>
  host === 'localhost' || host.endsWith('.localhost') || host.startsWith('127.') || host === '[::1]'

/** Whether a host of an address is known only inside a network or on one machine. */
export function isLocalHost(hostname: string): boolean {
  const name = hostname.replace(/^\[|\]$|\.$/g, '')
  if (name.includes(':')) return /^(::|f[cd]|fe[89ab])/.test(name)
  if (!/^[\d.]+$/.test(name))
    return !name.includes('.') || /\.(localhost|local|internal|lan|home\.arpa)$/.test(name)
  const [first = 0, second = 0] = name.split('.').map(Number)
  return (
    [0, 10, 127].includes(first) ||
    (first === 100 && second >= 64 && second < 128) ||
    (first === 169 && second === 254) ||
    (first === 172 && second >= 16 && second < 32) ||
    (first === 192 && second === 168)
  )
}

/**
 * Where customers reach the server: the address that it was given for them, else the one at which staff use it, unless
 * that one leads nowhere from outside. Empty when there is none.
 */
export function publicOrigin(given: string, atHand: string): string {
  if (given || !URL.canParse(atHand)) return given
  return isLocalHost(new URL(atHand).hostname) ? '' : atHand
}
