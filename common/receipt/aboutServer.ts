/** What devices have to know of their server when they print. It comes with the receipt template. */
export interface AboutServer {
  /** The address that it was given for customers; '' for none. */
  public_url: string
  prints_on_network: boolean
}
