import { isDoctorAmong } from '#core/kit/roles';

/** Who reads answers that a form calls sensitive, besides whoever has written them: doctors, and no administrator as such. */
export const seesSensitiveAnswers = isDoctorAmong;
