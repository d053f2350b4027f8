const LARGEST = 20 * 1024 * 1024;
const PICTURES = ['image/png', 'image/jpeg', 'image/jpg'];
const DOCUMENTS = [
  'application/pdf',
  'application/msword',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  'text/csv',
];

export const ACCEPTED_TYPES = [...PICTURES, ...DOCUMENTS].join(',');

export const isPicture = (type: string | undefined): boolean => Boolean(type?.startsWith('image/'));

/** Why a file can't be attached, or nothing. */
export function refusalOf({ name, size, type }: Pick<File, 'name' | 'size' | 'type'>): string | undefined {
  if (size > LARGEST) return `File ${name} exceeds the 20MB limit.`;
  if ([...PICTURES, ...DOCUMENTS].includes(type)) return undefined;
  const ending = name.split('.').at(-1)?.toUpperCase();
  return `File type "${ending}" is not supported. Accepted: PDF, DOC, DOCX, XLSX, CSV, PNG, JPG.`;
}

/** Windows calls a CSV file a document of whichever program opens it there. */
export const withOwnType = (file: File): File =>
  /\.csv$/i.test(file.name) ? new File([file], file.name, { type: 'text/csv' }) : file;
