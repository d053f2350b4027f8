import { inOtherWords } from '#core/http/ApiError';
import { type ActionOptions, useAction } from '#ui/data/useAction';
import { uploadErrorText } from './uploadRules';

/** An action on uploaded files: what the server says of a failure, else the step's own sentence. */
export const useUploadAction = <Args extends readonly unknown[], Result>(
  act: (...args: Args) => Promise<Result>,
  { failed = '', ...options }: ActionOptions<Result> & { failed: string },
) =>
  useAction(async (...args: Args) => {
    try {
      return await act(...args);
    } catch (error) {
      throw inOtherWords(error, uploadErrorText(error, failed));
    }
  }, options);
