import { startBooks } from './books/start-books';
import { startFurnishing } from './furnishing/start-furnishing';
import { startPlanting } from './planting/start-planting';
import { startBookMaking } from './start-book-making';

/** Lets the user hand something to the client: books of pictures, and lists of furnishing. */
export function startDeliverables(): void {
  startFurnishing();
  startPlanting();
  startBooks();
  startBookMaking();
}
