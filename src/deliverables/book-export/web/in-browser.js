// Without this script, all of the page is there.
document.documentElement.classList.add('has-script');
document.querySelector('.print').addEventListener('click', () => print());
const seen = new IntersectionObserver(
  (figures) => {
    for (const { target, isIntersecting } of figures) {
      if (!isIntersecting) continue;
      target.classList.add('is-seen');
      // A figure is marked once. Scrolling it away takes nothing back, so after its first sight
      // there is no reason to watch it longer.
      seen.unobserve(target);
    }
  },
  { threshold: 0.12 },
);
for (const figure of document.querySelectorAll('.room figure')) seen.observe(figure);
