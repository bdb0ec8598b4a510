/**
 * Whether a field of a record holds a password, a PIN, a key or a login token. Such values never enter a log, a
 * relay or a preview. The numbers of exchange tokens are no secrets.
 */
export function isSecretField(name: string): boolean {
  return /password|passcode|passwd|(^|_)pin(_hash|_code)?$|api_key|secret|(access|refresh|auth|id|session)_token$/i.test(
    name,
  )
}
