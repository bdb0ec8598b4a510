/** The Google account that is signed in on this device. Only such an account may write to the cloud. */
export interface CloudAccount {
  uid: string
  email: string | null
  idToken: () => Promise<string>
}
type AccountSource = () => CloudAccount | null | Promise<CloudAccount | null>

let source: AccountSource = () => null

/** Google sign-in lives on a higher floor; start-up hands its account over here. */
export function setCloudAccountSource(ask: AccountSource): void {
  source = ask
}

export const getCloudAccount = async () => source()
