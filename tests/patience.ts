/**
 * How long a journey waits for one thing. What is there is found at once; on a busy machine a try more of what a till has to
 * send may fail, and the pause before the next one takes up to a minute.
 */
export const PATIENCE = 90_000;
