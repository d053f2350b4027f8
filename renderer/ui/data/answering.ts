let isAnswer = false;

/** To be called by whatever asks, when it is answered with yes. */
export function noteAnswer(): void {
  isAnswer = true;
  setTimeout(() => {
    isAnswer = false;
  });
}

/** Whether the press that is being handled answers a question. What it starts is meant, and no second press of a double click. */
export const isAnswering = (): boolean => isAnswer;
