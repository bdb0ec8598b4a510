/**
 * Something asked for cannot be done as asked, and trying again changes nothing: a person has to decide. The message
 * is the sentence that person reads. Everything else that is thrown may pass by itself.
 */
export class Refusal extends Error {
  override name = 'Refusal'
}
