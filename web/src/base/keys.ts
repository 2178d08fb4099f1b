let lastKey = 0;

/** Tells the lines of an editor apart while they have no number yet. */
export const newKey = () => ++lastKey;
