const files = import.meta.glob<string>('../assets/images/Authentication/*.png', {
  eager: true,
  query: '?url',
  import: 'default',
});

const FOLDER = '../assets/images/Authentication';
const KEY = 'velto_auth_carousel_image';

/** The pictures by their numbers, in the order given: `authImages(2, 1, 5, 4, 3)`. */
export const authImages = (...numbers: number[]): string[] =>
  numbers.map(number => `${FOLDER}/${number}.png`);

export const DEFAULT_AUTH_IMAGES: readonly string[] = authImages(1, 2, 5, 4, 3);

export const fileNameOf = (image: string): string => image.slice(image.lastIndexOf('/') + 1);

/** Where the built pages keep a picture. */
export const pictureAddress = (image: string): string => files[image] ?? image;

export function rememberedIndex(images: readonly string[]): number {
  try {
    const stored = localStorage.getItem(KEY);
    return Math.max(0, images.map(fileNameOf).indexOf(stored ?? ''));
  } catch {
    return 0;
  }
}

export function rememberPicture(fileName: string): void {
  try {
    localStorage.setItem(KEY, fileName);
  } catch {
    // The next screen then starts with its first picture.
  }
}
