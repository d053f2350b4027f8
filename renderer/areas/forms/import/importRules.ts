/** What a paper form may come as; the first one that fits counts. */
const KINDS = [
  { kind: 'heic', label: 'iPhone photo (HEIC)', icon: 'HEIC', type: /^image\/hei[cf]/, name: /\.hei[cf]$/i },
  { kind: 'image', label: 'Photo / scan', icon: '', type: /^image\//, name: /\.avif$/i },
  { kind: 'pdf', label: 'PDF', icon: 'PDF', type: /^application\/pdf$/, name: /\.pdf$/i },
  { kind: 'word', label: 'Word document', icon: 'DOCX', type: /^$.^/, name: /\.docx$/i },
  { kind: 'text', label: 'Text', icon: 'TXT', type: /^text\/plain$/, name: /\.txt$/i },
] as const;
/**
 * One row of KINDS, so a new row there widens this type by itself.
 */
export type PageKind = (typeof KINDS)[number];

const MOST_PAGES = 10;
const MOST_BYTES = 10_485_760;

export const PAPER_FORM_TYPES =
  'image/jpeg,image/png,image/webp,image/heic,image/heif,image/avif,.heic,.heif,.avif,application/pdf,.docx,application/vnd.openxmlformats-officedocument.wordprocessingml.document,.txt,text/plain';

/**
 * Either the type or the extension is enough, and the order of KINDS decides: image/heic fits the
 * image pattern too, but the heic row stands first. A .docx is found by its name alone, since the
 * type pattern of its row can match nothing.
 */
export const kindOf = ({ name, type }: Pick<File, 'name' | 'type'>): PageKind | undefined =>
  KINDS.find(kind => kind.type.test(type) || kind.name.test(name));

/** The pages with more added, and why some were not. */
export function addPages(
  pages: readonly File[],
  added: readonly File[],
): { pages: readonly File[]; problem: string } {
  let problem = '';
  // Each refusal overwrites problem, so after several the sentence about the last one stays.
  const taken = added.filter(file => {
    if (!kindOf(file))
      problem = `“${file.name}” is not a photo (JPEG, PNG, WebP, HEIC), a PDF or a Word (.docx) document.`;
    else if (file.size > MOST_BYTES) problem = `“${file.name}” is larger than 10 MB.`;
    else return true;
    return false;
  });
  // New pages go to the end, so a cut at ten drops the latest ones and keeps those already listed.
  const all = [...pages, ...taken];
  return all.length > MOST_PAGES
    ? { pages: all.slice(0, MOST_PAGES), problem: `Up to ${MOST_PAGES} files at a time.` }
    : { pages: all, problem };
}
