/** Its part of the demo town: nothing yet. */
export function fillDemo() {}
