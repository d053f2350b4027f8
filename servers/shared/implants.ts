import type { Call } from '../kit/routes';
import type { Fields } from '../kit/table';
import { diagnosesOf } from './diagnoses';
import { bookingsOf } from './theatre';

/** Devices, joints, valves and stents; not the lens of an eye. */
const CODES = /^(?:Z45\.?0|Z95\.?[02-9]|Z96(?!\.?1))/i;
const NAMES =
  /pace ?maker|defibrillator|stimulator|cochlear|aneurysm clip|prosthe(?:sis|tic)|arthroplasty|(?:hip|knee|joint|valve) replacement|internal fixation|\borif\b|intramedullary|k-?wire|\b(?:plating|screws?|stent\w*|shrapnel|bullet)\b|metal(?:lic)? (?:splinter|fragment|foreign|plate|rod)/i;
const IS_OUT = /remov|extract|without/i;

const names = (text: string) => NAMES.test(text) && !IS_OUT.test(text);

/** What is known to have been put into somebody, or to be stuck in them, and matters in a magnet. */
export function implantsOf(call: Call, patientId: unknown): string[] {
  const id = String(patientId);
  const inserted = call
    .table('ehr:theatre-implants')
    .by('patientId', id)
    .map((each: Fields) => [each.implantName, each.bodySite].filter(Boolean).join(', '));
  const operations = bookingsOf(call)
    .by('patientId', id)
    .filter(({ status }) => status === 'completed')
    .map(each => String(each.procedureNameSnapshot ?? ''))
    .filter(names);
  const listed = call
    .table('ehr:conditions')
    .by('patientId', id)
    .map(({ condition }) => String(condition ?? ''))
    .filter(names);
  const coded = diagnosesOf(call, id)
    .filter(({ code, text }) => CODES.test(code) || names(text))
    .map(({ code, text }) => text || code);
  return [...new Set([...inserted, ...operations, ...listed, ...coded])].filter(Boolean);
}
