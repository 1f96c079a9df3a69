/**
 * Whether an input method uses the key for the word that it makes, such as Enter to take a candidate. Safari reports the key
 * that ends a word only after the word's end, when nothing is being composed any more.
 */
export const isForInputMethod = ({ isComposing, keyCode }: { isComposing?: boolean; keyCode: number }): boolean =>
  isComposing === true || keyCode === 229
