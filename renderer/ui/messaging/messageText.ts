import DOMPurify from 'dompurify';

const TAGS = 'p br strong b em i u s del a ul ol li blockquote code pre h1 h2 h3 h4 span div'.split(' ');
const MARKUP = new RegExp(`</?(${TAGS.join('|')})(\\s[^<>]*)?/?>`, 'i');
const FORMATTING = /<(?!\/?(p|br)[\s/>])\/?[a-z]/i;

/** Whether a message is markup. "Na <135 and K >5" is a plain text and must stay whole. */
export const isRichText = (content: string): boolean => MARKUP.test(content);

/** Whether the editor's markup says more than its plain text does. */
export const hasFormatting = (markup: string): boolean => FORMATTING.test(markup);

/** Markup that may be shown or edited: text with its formatting, no pictures, styles or scripts. */
export const safeMarkup = (content: string): string =>
  DOMPurify.sanitize(content, { ALLOWED_TAGS: TAGS, ALLOWED_ATTR: ['href'] });

/** What a message says, without its formatting. */
export function plainTextOf(content: string | undefined): string {
  if (!content || !isRichText(content)) return content ?? '';
  const spaced = content.replace(/<br\s*\/?>|<\/(p|li|h\d|blockquote|pre|div)>/gi, '\n$&');
  const { body } = new DOMParser().parseFromString(spaced, 'text/html');
  return (body.textContent ?? '').replace(/\n{2,}/g, '\n').trim();
}

/** A plain text as the rich editor takes it, each line a paragraph. */
export function markupOf(text: string): string {
  const holder = document.createElement('div');
  for (const line of text.split('\n')) {
    const paragraph = document.createElement('p');
    paragraph.textContent = line;
    holder.append(paragraph);
  }
  return holder.innerHTML;
}
