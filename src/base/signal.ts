/** News that any number of listeners hear. One listener that fails keeps no other from hearing it. */
export interface Signal<News> {
  emit(news: News): void;
  /** The function given back ends the listening. */
  listen(listener: (news: News) => void): () => void;
}

export function createSignal<News = void>(): Signal<News> {
  const listeners = new Set<(news: News) => void>();
  return {
    emit(news) {
      for (const listener of [...listeners]) {
        try {
          listener(news);
        } catch (error) {
          console.error("[SIGNAL] A listener failed:", error);
        }
      }
    },
    listen(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
