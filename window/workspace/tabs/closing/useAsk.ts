import { useRef, useState } from "react";

/** Shows one question at a time. `ask` returns a promise for the user's answer. */
export function useAsk<Question, Answer>() {
  const [question, setQuestion] = useState<Question | null>(null);
  const resolve = useRef<(answer: Answer) => void>(undefined);
  const [functions] = useState(() => ({
    ask: (asked: Question): Promise<Answer> => {
      setQuestion(asked);
      return new Promise((answered) => {
        resolve.current = answered;
      });
    },
    answer: (answer: Answer) => {
      setQuestion(null);
      resolve.current?.(answer);
    },
  }));
  return { question, ...functions };
}
