/** How bright a colour looks, from 0 to 1. */
function luminance(colour: string) {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(colour.slice(at, at + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The organiser's colour, and the text colour that can be read on it. */
export const ticketColours = (colour: string) => ({
  '--tk-colour': colour,
  '--tk-on-colour': luminance(colour) > 0.179 ? '#000' : '#fff', // where black and white have the same contrast
});
