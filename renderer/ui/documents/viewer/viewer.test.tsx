/*
 * Checks the document viewer in a real browser, then the small rules behind it and the stored
 * pictures of people. The viewer tests replace the desktop bridge with mocks: each one sets what
 * the host answers to a fetch, mounts the modal, and looks at what is shown and what the host was
 * asked to do. The tables and rule tests call the pure functions directly. The last test uploads a
 * picture through the storage service instead of mocking it.
 */
import { jsPDF } from 'jspdf';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DesktopBridge, FetchDocumentAnswer } from '#app/src/shared/bridgeTypes';
import { applySettings } from '#core/config/settings';
import { storageService } from '#core/files/storageService';
import { startWork } from '#ui/testing/startWork';
import { seriousFindings } from '../../testing/accessibility';
import { VeltoProvider } from '../../theme/VeltoProvider';
import { AvatarImage } from './AvatarImage';
import { attachmentName, kindOfFile, magnify } from './attachmentRules';
import { toSafeImageSource } from './avatarSource';
import { DocumentViewerModal } from './DocumentViewerModal';

/**
 * The bare base64 of a blank PNG, without the data URL's prefix, as the host would send it.
 */
const PICTURE = document.createElement('canvas').toDataURL('image/png').split(',')[1]!;

const host = {
  fetchDocument: vi.fn<(address: string) => Promise<FetchDocumentAnswer>>(),
  saveDocument: vi.fn(async () => ({ success: true })),
  openExternal: vi.fn(async () => ({ ok: true })),
};
/**
 * The unused parameter is there for its type, which lets a test read the pages from the recorded
 * call.
 */
const print = { document: vi.fn(async (_: { pages: object[] }) => ({ success: true })) };

// The bridge is set before each test because one of them replaces it, and recorded calls are
// cleared so that counts such as "called once" start from zero.
beforeEach(() => {
  vi.clearAllMocks();
  window.desktopBridge = { system: host, print } as unknown as DesktopBridge;
});
afterEach(() => {
  window.desktopBridge = undefined;
});

/**
 * Mounts the viewer with the host's answer already in place, since the fetch starts on mounting.
 * Returns the spy for closing.
 */
async function open(attachment: object, answer?: FetchDocumentAnswer) {
  if (answer) host.fetchDocument.mockResolvedValue(answer);
  const onClose = vi.fn();
  await render(
    <VeltoProvider>
      <DocumentViewerModal attachment={attachment} onClose={onClose} />
    </VeltoProvider>,
  );
  return onClose;
}
const button = (name: string) => page.getByRole('button', { name });

describe('the document viewer', () => {
  test('draws a PDF whose type says nothing, with words that can be read aloud, and prints its pages', async () => {
    // The first page is upright and the second lies across, so printing also has to turn a page.
    const pdf = new jsPDF();
    pdf.text('Haemoglobin 5.9 g/dL', 20, 30);
    pdf.addPage('a4', 'landscape');
    // The type is a generic one, so only the name can make this a PDF.
    const file = { ok: true, base64: btoa(pdf.output()), contentType: 'application/octet-stream' };
    const onClose = await open(
      { fileUrl: '/files/2026/Blood%20count.pdf?Signature=1', name: 'Count.pdf' },
      file,
    );
    // The words are drawn on a canvas too, where no query finds them: this match proves the text
    // layer.
    await expect.element(page.getByText('Haemoglobin 5.9 g/dL')).toBeInTheDocument();
    await expect.element(page.getByRole('region', { name: 'Page 1 of 2' })).toBeVisible();
    expect(await seriousFindings()).toEqual([]);

    await button('Print').click();
    await vi.waitFor(() => expect(print.document).toHaveBeenCalledOnce());
    expect(print.document.mock.calls[0]![0].pages).toHaveLength(2);
    await button('Download').click();
    // Download hands over the very base64 that the host sent, under the attachment's given name
    // and not the one in its address.
    expect(host.saveDocument).toHaveBeenCalledWith({ base64: file.base64, defaultFilename: 'Count.pdf' });
    await userEvent.keyboard('{Escape}');
    expect(onClose).toHaveBeenCalledOnce();
  });

  test('never renders a page that calls itself a PDF', async () => {
    // The name ends in .pdf, so the file goes to the PDF engine although its type is HTML. It
    // fails to parse there, and the script in it must not have run.
    const base64 = btoa('<script>document.title = "taken"</script>');
    await open({ key: './x', fileName: 'letter.pdf' }, { ok: true, base64, contentType: 'text/html' });
    await expect.element(page.getByRole('alert')).toBeVisible();
    expect(document.title).not.toBe('taken');
  });

  test('enlarges a picture under the pointer', async () => {
    await open({ key: './x-ray.png' }, { ok: true, base64: PICTURE, contentType: 'image/png' });
    await expect.element(page.getByRole('img', { name: 'x-ray.png' })).toBeVisible();
    await button('Magnifier').click();
    // Three half steps reach the lower limit of 1.5 from any start up to 3; further ones are held
    // there.
    for (let step = 0; step < 3; step++) await button('Less magnification').click();
    await expect.element(page.getByText('1.5×')).toBeVisible();
    // The lens needs a pointer move over the picture, so it is absent until this hover.
    await page.getByRole('img', { name: 'x-ray.png' }).hover();
    await vi.waitFor(() => expect(document.querySelector('.viewer-lens')).not.toBeNull());
  });

  test('says why a file cannot be shown, and where it can', async () => {
    await open({ key: './gone.pdf' }, { ok: false, reason: 'The file is too large.' });
    await expect.element(page.getByRole('alert')).toHaveTextContent('The file is too large.');
    await button('Open in browser instead').click();
    expect(host.openExternal).toHaveBeenCalledWith('./gone.pdf');
  });

  test('an attachment that names no file has no address', async () => {
    await open({});
    // With no name and no address the name falls back to "document", and the failure comes before
    // the host is asked.
    await expect.element(page.getByRole('heading', { name: 'document' })).toBeVisible();
    await expect.element(page.getByRole('alert')).toHaveTextContent('Could not resolve document URL');
    expect(host.fetchDocument).not.toHaveBeenCalled();
  });

  test("without a host the system's browser shows the file", async () => {
    // This bridge has no fetchDocument, which is what sends the viewer to the browser and makes it
    // close itself.
    window.desktopBridge = { system: { openExternal: host.openExternal } } as unknown as DesktopBridge;
    const onClose = await open({ key: './scan.pdf' });
    await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
    expect(host.openExternal.mock.calls).toEqual([['./scan.pdf']]);
  });
});

// Either the type or the end of the name is enough, in any case. The last row holds "pdf" at the
// start of its name only, which does not count.
test.each([
  ['image/jpeg', 'scan', 'image'],
  ['', 'Chest.PNG', 'image'],
  ['application/octet-stream', 'a.PDF', 'pdf'],
  ['application/x-pdf', 'a', 'pdf'],
  ['application/zip', 'pdf.zip', 'unsupported'],
])('%s named %s is shown as %s', (type, name, kind) => expect(kindOfFile(type, name)).toBe(kind));

test('small rules of the viewer', () => {
  // The query is cut off before the path is split; otherwise its slash would make "1" the name.
  expect(attachmentName({ fileUrl: 'https://files.example/a/b/scan.png?x=/1' })).toBe('scan.png');
  // 2.5 goes down to 2, while 1 and 6.5 are brought back to the limits 1.5 and 6.
  expect([magnify(2.5, -1), magnify(1.5, -1), magnify(6, 1)]).toEqual([2, 1.5, 6]);
});

describe("a person's picture", () => {
  test('loads only from where files are delivered', () => {
    // No storage hosts are listed, so the delivery domain and its subdomains are all that is
    // allowed.
    applySettings({ deliveryDomain: 'cdn.example', storageHosts: [] });
    const allowed = (value: string) => toSafeImageSource(value, true);
    expect(allowed('http://a.cdn.example/x.png')).toBe('https://a.cdn.example/x.png');
    // In turn: a domain that merely ends in the same letters, one that merely begins with them, an
    // address without a scheme, a scheme other than http, and a bare key that has to be resolved
    // first.
    for (const value of [
      'https://notcdn.example/x',
      'https://cdn.example.evil.test/x',
      '//evil.test/x.png',
      'javascript:alert(1)',
      'patients/1.png',
    ]) {
      expect(allowed(value)).toBeUndefined();
    }
    expect(toSafeImageSource('https://cdn.example/x', false)).toBeUndefined();
    // Relative addresses pass even where delivery is not allowed.
    expect(toSafeImageSource('../assets/x.svg', false)).toBe('../assets/x.svg');
  });

  test('shows a stored picture once it is signed, never under the next person, and falls back', async () => {
    await startWork('frontdesk', { sample: false });
    const bytes = Uint8Array.from(atob(PICTURE), letter => letter.charCodeAt(0));
    const sent = await storageService.uploadConfigImage(new File([bytes], 'me.png', { type: 'image/png' }));
    const key = storageService.extractUploadKey(sent);

    const { rerender } = await render(<AvatarImage src={key} alt="Grace" />);
    const picture = page.getByRole('img').element() as HTMLImageElement;
    // Read before the stored key has been resolved, so this is the picture shown when there is no
    // other.
    const fallback = picture.src;
    await vi.waitFor(() => expect(picture.src).toMatch(/^http:\/\/127\.0\.0\.1/));
    await picture.decode();
    await rerender(<AvatarImage src="https://elsewhere.example/spy.png" alt="Peter" />);
    // Checked at once, without waiting: the earlier person's picture must be gone in the very
    // first render with the new value.
    expect(picture.src).toBe(fallback);
    await rerender(<AvatarImage src="./missing.png" alt="Rose" />);
    await vi.waitFor(() => expect(picture.src).toBe(fallback));
  });
});
