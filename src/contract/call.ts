/**
 * One request: what the window sends (`undefined` for nothing), what the main process answers, and what it tells on
 * the way when the work takes long.
 */
export interface Call<Payload, Answer, Progress = never> {
  payload: Payload;
  answer: Answer;
  progress: Progress;
}
