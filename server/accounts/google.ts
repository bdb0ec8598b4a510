/*
 * Turns a Google ID token into an `Identity`, or throws a `Refusal` that tells a bad token (401)
 * from keys that could not be fetched (503).
 */
import { createRemoteJWKSet, errors, jwtVerify } from 'jose'
import type { Config } from '../config'
import { Refusal } from '../http/refusal'

/** Who somebody is, as the identity provider swears to it. */
export interface Identity {
  uid: string
  email: string
  isEmailVerified: boolean
  name: string | null
}

export type VerifyIdentity = (idToken: string) => Promise<Identity>

export function identityVerifier({ project, keysUrl }: NonNullable<Config['google']>): VerifyIdentity {
  // Made once for each verifier, since it caches the fetched keys between sign-ins.
  const keys = createRemoteJWKSet(new URL(keysUrl))
  return async idToken => {
    const { payload } = await jwtVerify(idToken, keys, {
      issuer: `https://securetoken.google.com/${project}`,
      audience: project,
      algorithms: ['RS256'],
      requiredClaims: ['sub', 'exp', 'email'],
    }).catch(refuseToken)
    // Lower case, because accounts are looked up by `lower(email)`.
    return {
      uid: String(payload.sub),
      email: String(payload.email).trim().toLowerCase(),
      isEmailVerified: payload.email_verified === true,
      name: typeof payload.name === 'string' ? payload.name : null,
    }
  }
}

function refuseToken(error: unknown): never {
  // A failed connection is no `JOSEError`; a timeout is one, and an answer other than 200 has the
  // generic code.
  const isUnreachable = !(error instanceof errors.JOSEError) || error instanceof errors.JWKSTimeout
  if (isUnreachable || error.code === 'ERR_JOSE_GENERIC')
    throw new Refusal(503, 'Google cannot be reached at the moment. Please try again in a minute.')
  throw new Refusal(401, 'Google sign-in session expired. Please try again.')
}
