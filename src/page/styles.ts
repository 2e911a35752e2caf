/** Every panel's style sheet. The page names their cascade layers, so their order here doesn't matter. */
import.meta.glob('./**/*.css', { eager: true });
