import { asText, type Fields } from '#core/kit/answers';

/** What a district is at risk of beside the gravest disease, which alone gives its score and its cases. */
export const furtherDiseases = ({ disease }: Fields): string =>
  asText(disease).split(', ').slice(1).join(', ');
