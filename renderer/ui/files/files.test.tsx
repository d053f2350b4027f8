import { afterEach, expect, test, vi } from 'vitest';
import { drawPages } from './paper';
import { pdfOf, pdfOfHtml } from './pdf';
import { printSheets } from './print';
import { saveFile } from './saveFile';

/** A host that answers as told. */
function hostAnswers(answer: object) {
  const method = vi.fn(async (_argument: unknown) => answer);
  Object.assign(window, {
    desktopBridge: {
      invoice: { savePDF: method, saveFile: method, htmlToPDF: method },
      print: { document: method },
    },
  });
  return method;
}

afterEach(() => {
  document.body.replaceChildren();
  Reflect.deleteProperty(window, 'desktopBridge');
});

function list(rows: number): HTMLElement {
  const element = document.createElement('div');
  element.style.cssText = 'width:700px;background:#fff';
  element.innerHTML = `<table style="width:100%;border-collapse:collapse">${Array.from(
    { length: rows },
    (_, row) =>
      `<tr><td style="height:36px;padding:0;background:${row % 2 ? '#fff' : '#00f'}">&nbsp;</td></tr>`,
  ).join('')}</table>`;
  document.body.append(element);
  return element;
}

test('a long list becomes pages that hold whole rows, none lost', async () => {
  const pages = await drawPages(list(70));
  expect(pages).toHaveLength(3);
  const heights = pages.map(page => page.canvas.height / 2 / 36);
  expect(heights.every(Number.isInteger)).toBe(true);
  expect(heights.reduce((sum, rows) => sum + rows, 0)).toBe(70);
  // The last row of the first page is drawn there: an odd one is white, an even one blue.
  const { canvas } = pages[0]!;
  const pixel = canvas.getContext('2d')!.getImageData(50, canvas.height - 20, 1, 1).data;
  expect([...pixel.slice(0, 3)]).toEqual(heights[0]! % 2 ? [0, 0, 255] : [255, 255, 255]);
});

test('column headings stand again on each page, and a frame closes there', async () => {
  const frame = document.createElement('div');
  frame.dataset.sheetFrame = '';
  frame.style.cssText = 'border:10px solid #0f0;padding:10px';
  const sheet = document.createElement('div');
  sheet.style.cssText = 'width:700px;background:#fff';
  const table = list(70).firstElementChild!;
  table.insertAdjacentHTML(
    'afterbegin',
    '<thead><tr><th style="height:30px;padding:0;background:#f00"></th></tr></thead>',
  );
  frame.append(table);
  sheet.append(frame);
  document.body.append(sheet);
  const pages = await drawPages(sheet, { margin: 0 });
  expect(pages).toHaveLength(3);
  const colors = pages.map(({ canvas }) =>
    [5, 35, canvas.height / 2 - 5].map(y => {
      const pixel = canvas.getContext('2d')!.getImageData(200, y * 2, 1, 1).data;
      return [...pixel.slice(0, 3)].map(part => (part > 127 ? 1 : 0)).join('');
    }),
  );
  expect(colors).toEqual(Array(3).fill(['010', '100', '010']));
});

test('a paper follows the styles that stand in another part of the page', async () => {
  const application = document.createElement('div');
  application.innerHTML = '<p>Much else</p><div><style>:root { --ink: #f00 }</style></div>';
  document.body.append(application);
  const paper = list(1);
  paper.querySelector('td')!.style.background = 'var(--ink)';
  const [page] = await drawPages(paper);
  expect([...page!.canvas.getContext('2d')!.getImageData(200, 30, 1, 1).data]).toEqual([255, 0, 0, 255]);
});

test('makes a PDF with its pages', async () => {
  const text = await (await pdfOf(list(40), { title: 'Beds' })).text();
  expect(text.startsWith('%PDF')).toBe(true);
  expect(text.match(/\/Type \/Page\b/g)).toHaveLength(2);
});

test('draws an HTML page itself when the host cannot, without running its scripts', async () => {
  hostAnswers({ success: false, error: 'Failed to render PDF' });
  const html =
    '<!doctype html><body onload="parent.hacked=1"><script>parent.hacked = 1</script><h1>Certificate</h1></body>';
  const pdf = await pdfOfHtml(html);
  expect(await pdf.slice(0, 4).text()).toBe('%PDF');
  expect('hacked' in window).toBe(false);
  expect(document.querySelector('iframe')).toBeNull();
});

test('tells a saved file from a closed dialog and from a failure', async () => {
  const file = { name: 'beds.csv', content: 'a,b' };
  const host = hostAnswers({ success: true, filePath: '/tmp/beds.csv' });
  const onSaved = vi.fn();
  expect(await saveFile({ ...file, onSaved })).toBe(true);
  expect(onSaved).toHaveBeenCalledWith('/tmp/beds.csv');
  expect(host.mock.lastCall?.[0]).toEqual({
    buffer: new TextEncoder().encode('a,b'),
    defaultFilename: 'beds.csv',
  });
  hostAnswers({ success: false, canceled: true });
  expect(await saveFile(file)).toBe(false);
  hostAnswers({ success: false, error: 'The disk is full.' });
  await expect(saveFile(file)).rejects.toThrow('The disk is full.');
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  expect(await saveFile({ ...file, orDownload: true })).toBe(true);
  expect(click.mock.contexts[0]).toMatchObject({ download: 'beds.csv' });
  click.mockRestore();
});

test('a closed print dialog is no failure, a broken printer is', async () => {
  hostAnswers({ success: false, error: 'Print job canceled' });
  expect(await printSheets(['data:image/png;base64,AA=='])).toBe(false);
  hostAnswers({ success: false, error: 'Printer is out of paper' });
  await expect(printSheets(['data:image/png;base64,AA=='])).rejects.toThrow('out of paper');
});
