import { asText, type Fields } from '#core/kit/answers';

/** What has to be asked before an MRI; most of it was put in elsewhere, so that a record without it rules nothing out. */
export function magnetDoubt({ modality }: Fields, implants: readonly string[] = []): string {
  if (asText(modality) !== 'mri') return '';
  const harm = 'The magnet can move, heat or stop it.';
  return implants.length > 0
    ? `The record names: ${implants.join(', ')}. ${harm} Is it known to be safe in an MRI?`
    : `Has the patient a pacemaker, a clip, another implant or a metal splinter, also in an eye? ${harm}`;
}
