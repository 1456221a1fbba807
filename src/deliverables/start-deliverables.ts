import { startBooks } from './books/start-books';
import { startFurnishing } from './furnishing/start-furnishing';
import { startBookMaking } from './start-book-making';

/** Lets the user hand something to the client: books of pictures, and lists of furnishing. */
export function startDeliverables(): void {
  startFurnishing();
  startBooks();
  startBookMaking();
}
