/*
 * Lists the files behind the sample's rows and draws their bytes on demand. The listing carries
 * each row's drawing along and puts the size at 0, as nothing has been drawn yet. Later the
 * drawing decides the way: a wound or a film is painted pixel by pixel and packed as a PNG, the
 * rest becomes a letter. The painters use neither chance nor clock, so the same number gives the
 * same picture.
 */
import { crc32, deflateSync } from 'node:zlib';
import type { Sample } from '../kit/sample';
import { letter } from '../shared/letter';
import type { StoredFile } from '../shared/storage';

/** What a sample file shows; its bytes are drawn when somebody opens it. */
export type Drawing = { letter: string; lines: readonly string[] } | { wound: number } | { film: number };

export interface SampleFile extends StoredFile {
  drawing: Drawing;
}

/** A part of a PNG file. */
function chunk(name: string, content: Uint8Array): Buffer {
  // The checksum covers name and content but not the length, so these two are joined first.
  const body = Buffer.concat([Buffer.from(name, 'latin1'), content]);
  const framed = Buffer.alloc(body.length + 8);
  framed.writeUInt32BE(content.length, 0);
  body.copy(framed, 4);
  framed.writeUInt32BE(crc32(body), body.length + 4);
  return framed;
}

type Paint = (x: number, y: number) => readonly [red: number, green: number, blue: number];

function picture(paint: Paint): Buffer {
  const [width, height] = [480, 360];
  // Each row starts with a filter byte, left at 0 for no filter: 480 * 3 + 1 = 1441 bytes a row.
  // Pixel (2, 1) therefore starts at 1441 + 1 + 6 = 1448.
  const rows = Buffer.alloc((width * 3 + 1) * height);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      rows.set(
        paint(x, y).map(each => Math.min(255, Math.max(0, each))),
        y * (width * 3 + 1) + 1 + x * 3,
      );
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2, 0, 0, 0], 8);
  return Buffer.concat([
    Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', new Uint8Array()),
  ]);
}

/** A patch of skin with a wound that has closed so far, 0 to 1. */
const wound = (healed: number): Buffer =>
  picture((x, y) => {
    const [dx, dy] = [(x - 240) / 150, (y - 180 + Math.sin(x / 40) * 12) / (70 - healed * 35)];
    // Full depth up to a distance of 0.75, then fading to nothing at 1.15. Healing makes it paler
    // too: a fully healed wound keeps 0.55 of the depth.
    const depth = Math.min(1, Math.max(0, 1.15 - Math.hypot(dx, dy)) * 2.5) * (1 - healed * 0.45);
    const light = 1 - ((x - 200) ** 2 + (y - 140) ** 2) / 500_000 + Math.sin(x * 12.9 + y * 78.2) * 0.012;
    return [(178 - depth * 40) * light, (124 - depth * 92) * light, (96 - depth * 62) * light];
  });

/** Three back teeth on an X-ray, one of them with a dark spot. */
const film = (seed: number): Buffer =>
  picture((x, y) => {
    // Repeats every 160 pixels, hence three teeth across 480. It is 0 in the middle of a tooth and
    // about 1.29 between two, which leaves a gap.
    const tooth = Math.abs(((x + seed * 7) % 160) - 80) / 62;
    const crown = y < 190 ? Math.hypot(tooth, (y - 150) / 90) : Math.hypot(tooth * 1.5, (y - 190) / 140);
    const decay = Math.hypot(x - 180 - (seed % 5) * 30, y - 100) < 16 ? 90 : 0;
    const grey = (crown < 1 ? 190 - crown * 50 : 46 + y / 9) - decay + Math.sin(x * 12.9 + y * 78.2) * 4;
    return [grey, grey, grey];
  });

export const drawn = async ({ drawing }: Partial<SampleFile>): Promise<Buffer | undefined> => {
  if (!drawing) return undefined;
  // Asks for the key, not the value, because 0 is a valid film or wound.
  if ('film' in drawing) return film(drawing.film);
  return 'wound' in drawing
    ? wound(drawing.wound)
    : Buffer.from(await letter(drawing.letter, [['', drawing.lines]]));
};

interface WithFile {
  key: string;
  fileName?: string;
  mimeType?: string;
  uploadedBy?: string;
  facilityId: string;
  patientId?: string;
  drawing: Drawing;
}

/** The files behind the sample's photos and documents. */
export const sampleFiles = (sample: Sample): SampleFile[] =>
  [
    'ehr/clinical-photos',
    'ehr/previous-uploads',
    'ehr/research-papers',
    'ehr/dental-films',
    'ehr/maintenance-files',
    'ehr/postmortem-files',
  ].flatMap(table =>
    sample
      .rows<WithFile>(table)
      .map(({ key, fileName, mimeType, uploadedBy, facilityId, patientId, drawing }) => ({
        _id: key,
        name: fileName ?? key.split('/').at(-1)!,
        type: mimeType ?? 'image/png',
        size: 0,
        purpose: table.slice(4),
        uploadedBy: uploadedBy ?? '',
        facilityId,
        patientId,
        drawing,
      })),
  );
