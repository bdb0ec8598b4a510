/**
 * An expected "no" to a request. The text goes to shop staff as it stands, so it is one plain sentence that says
 * what happened and what to do next:
 *
 *     throw new Refusal(409, 'This user name is taken. Please choose another one.')
 */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly detail: string,
  ) {
    super(detail)
  }
}
